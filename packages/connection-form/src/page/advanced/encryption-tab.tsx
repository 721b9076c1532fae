import type { AutoEncryptionOptions } from '@gannet/connection-info';
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Accordion,
	Banner,
	Checkbox,
	css,
	Description,
	FormFieldContainer,
	Icon,
	Label,
	Link,
	palette,
	spacing,
} from '@gannet/gannet-components/page';
import { CodemirrorMultilineEditor } from '@gannet/gannet-editor/page';
import { toJSString } from '@gannet/veltodb-query-parser';
import omitBy from 'lodash/omitBy';
import { useId, useState } from 'react';
import { type ConnectionFormError, errorMessageByFieldName, errorsByFieldTab } from '../../form-errors';
import { parseEncryptedFieldConfigText } from '../../in-use-encryption';
import { useConnectionFormSetting } from '../connection-form-settings';
import { TextField } from './fields';
import { KMSProviderCardList } from './kms-provider-cards';
import {
	getFieldError,
	getFieldValue,
	getProviderNames,
	KMS_PROVIDER_FIELDS,
	type KMSProviderType,
} from './kms-providers';
import type { TabProps } from './tab-props';

const KMS_PROVIDER_TYPES: { title: string; type: KMSProviderType; noTLS?: true; clientCertIsOptional?: false }[] = [
	{ title: 'Local KMS', type: 'local', noTLS: true },
	{ title: 'AWS', type: 'aws' },
	{ title: 'GCP', type: 'gcp' },
	{ title: 'Azure', type: 'azure' },
	{ title: 'KMIP', type: 'kmip', clientCertIsOptional: false },
];

export function CSFLETab({ errors: allErrors, connectionOptions, updateConnectionFormField }: TabProps) {
	const errors = errorsByFieldTab(allErrors, 'csfle');
	const enableDebugUseCsfleSchemaMap = useConnectionFormSetting('enableDebugUseCsfleSchemaMap');
	const { storeCredentials = false, autoEncryption = {} } = connectionOptions.fleOptions ?? {};
	const update = (key: keyof AutoEncryptionOptions & string, value: unknown) =>
		updateConnectionFormField({ type: 'update-csfle-param', key, value });
	return (
		<>
			<Banner>
				In-Use Encryption is an Enterprise/Skyloft-only feature of VeltoDB.&nbsp;
				<Link href={makerPage('/docs/manual/core/queryable-encryption/fundamentals/encrypt-and-query/')}>
					Learn More
				</Link>
			</Banner>
			<TextField
				label="Key Vault Namespace"
				description="Specify a collection in which data encryption keys are stored in the format <db>.<collection>."
				value={autoEncryption.keyVaultNamespace ?? ''}
				error={errorMessageByFieldName(errors, 'keyVaultNamespace')}
				onChange={value => update('keyVaultNamespace', value)}
				data-testid="csfle-keyvault"
			/>
			<FormFieldContainer>
				<Label as="h2">KMS Providers</Label>
				<Description>Specify one or more Key Management Systems to use.</Description>
				<FormFieldContainer>
					<Checkbox
						label="Store KMS provider secrets"
						description="Control whether KMS secrets are stored on disk (protected by the OS keychain) or discarded after disconnecting."
						checked={storeCredentials}
						onChange={({ target }) =>
							updateConnectionFormField({ type: 'update-csfle-store-credentials', value: target.checked })
						}
						data-testid="csfle-store-credentials-input"
					/>
				</FormFieldContainer>
				{KMS_PROVIDER_TYPES.map(({ title, type, ...flags }) => {
					const names = getProviderNames(autoEncryption, type);
					return (
						<div key={type}>
							<Accordion
								data-testid={`csfle-kms-provider-${type}`}
								text={
									<>
										{title}
										{names.length > 1 && ` (${names.length})`}
										<KMSProviderStatusIndicator
											autoEncryptionOptions={autoEncryption}
											errors={errors}
											kmsProviders={names}
											type={type}
										/>
									</>
								}
								setOpen={isOpen => {
									if (isOpen && names.length === 0) {
										updateConnectionFormField({ type: 'add-new-csfle-kms-provider', name: type });
									}
								}}
							>
								<KMSProviderCardList
									{...flags}
									errors={errors}
									connectionOptions={connectionOptions}
									updateConnectionFormField={updateConnectionFormField}
									kmsProviderType={type}
									kmsProviderNames={names}
								/>
							</Accordion>
						</div>
					);
				})}
			</FormFieldContainer>
			<EncryptedFieldConfigInput
				label="EncryptedFieldsMap"
				description="Add an optional client-side EncryptedFieldsMap for enhanced security."
				encryptedFieldsMap={autoEncryption.encryptedFieldsMap}
				errorMessage={errorMessageByFieldName(errors, 'encryptedFieldsMap')}
				onChange={map => update('encryptedFieldsMap', map)}
			/>
			{enableDebugUseCsfleSchemaMap && (
				<EncryptedFieldConfigInput
					label="SchemaMap"
					description="Debug: SchemaMap"
					encryptedFieldsMap={autoEncryption.schemaMap}
					errorMessage={errorMessageByFieldName(errors, 'schemaMap')}
					onChange={map => update('schemaMap', map)}
				/>
			)}
		</>
	);
}

const { green, red } = palette;
const glyphStyle = css({ marginLeft: spacing[200], flexShrink: 0 });

/** Says in the head of a section how far its providers are filled in. */
function KMSProviderStatusIndicator({
	autoEncryptionOptions,
	errors,
	kmsProviders,
	type,
}: {
	autoEncryptionOptions: AutoEncryptionOptions;
	errors: ConnectionFormError[];
	kmsProviders: string[];
	type: KMSProviderType;
}) {
	const fields = kmsProviders.flatMap(provider =>
		KMS_PROVIDER_FIELDS[type].map(field => ({
			isEmpty: getFieldValue(autoEncryptionOptions, provider, field) === '',
			isRequired: !field.optional,
			isMarked: getFieldError(errors, type, provider, field.name).isMarked,
		})),
	);
	if (fields.some(({ isMarked }) => isMarked)) {
		return <Icon glyph="XWithCircle" title="Error" color={red.base} className={glyphStyle} />;
	}
	if (fields.every(({ isEmpty }) => isEmpty)) return null;
	if (fields.some(({ isEmpty, isRequired }) => isEmpty && isRequired)) {
		return <Icon glyph="QuestionMarkWithCircle" title="Incomplete configuration" className={glyphStyle} />;
	}
	return <Icon glyph="CheckmarkWithCircle" title="Fully configured" color={green.base} className={glyphStyle} />;
}

const DEFAULT_ENCRYPTED_FIELDS_TEXT = `{
/**
 * // Client-side encrypted fields map configuration:
 * 'database.collection': {
 *   fields: [
 *     {
 *       keyId: UUID("..."),
 *       path: '...',
 *       bsonType: '...',
 *       queries: [{ queryType: 'equality' }]
 *     }
 *   ]
 * }
 */
}
`;

type FieldsMap = AutoEncryptionOptions['encryptedFieldsMap'];

function getInitialText(map: FieldsMap): string {
	if (!map) return DEFAULT_ENCRYPTED_FIELDS_TEXT;
	if (typeof map['$gannet.rawText'] === 'string') return map['$gannet.rawText'];
	return toJSString(omitBy(map, (_, name) => name.startsWith('$gannet.'))) ?? '';
}

/** A document in the shell's syntax. The template is only shown until the user changes it. */
function EncryptedFieldConfigInput({
	label,
	description,
	encryptedFieldsMap,
	errorMessage,
	onChange,
}: {
	label: string;
	description: string;
	encryptedFieldsMap: FieldsMap;
	errorMessage?: string;
	onChange: (map: FieldsMap) => void;
}) {
	const id = useId();
	const [initialText] = useState(() => getInitialText(encryptedFieldsMap));
	return (
		<FormFieldContainer>
			<Label as="span" id={`${id}-label`}>
				{label}
			</Label>
			<Description>{description}</Description>
			<CodemirrorMultilineEditor
				id={id}
				aria-labelledby={`${id}-label`}
				initialText={initialText}
				onChangeText={text => onChange(parseEncryptedFieldConfigText(text))}
				minLines={16}
				formattable={false}
			/>
			{errorMessage && <Banner variant="danger">{errorMessage}</Banner>}
		</FormFieldContainer>
	);
}
