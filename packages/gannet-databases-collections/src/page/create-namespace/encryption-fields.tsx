/*
 * Edits the encryption part of the form purely through props: the new values leave by `onChange`
 * and come back in `form`. Choosing a provider also replaces the text of the key encryption key
 * with the template for that kind, so anything written there before is lost.
 */
import { Description, FormFieldContainer, Label, RadioBox, RadioBoxGroup } from '@gannet/gannet-components/page';
import { CodemirrorMultilineEditor } from '@gannet/gannet-editor/page';
import { useId } from 'react';
import { type CollectionForm, chooseKMSProvider } from './collection-form';

const kmsProviderLabels: Record<string, string | undefined> = {
	local: 'Local',
	gcp: 'GCP',
	azure: 'Azure',
	aws: 'AWS',
	kmip: 'KMIP',
};

/**
 * "aws:sales" becomes "AWS sales" and plain "aws" becomes "AWS", as the filter drops a missing
 * name before joining. A kind without a label is shown as it stands.
 */
function getProviderLabel(provider: string): string {
	const [kind, name] = provider.split(':');
	return [kmsProviderLabels[kind] ?? kind, name].filter(Boolean).join(' ');
}

interface EncryptionFieldsProps {
	form: CollectionForm;
	onChange: (changes: Partial<CollectionForm>) => void;
	providers: readonly string[];
}

/** What is encrypted, and with which keys */
export function EncryptionFields({ form, onChange, providers }: EncryptionFieldsProps) {
	// Links the radio group to its label, with an id that stays unique if the fields are rendered
	// twice.
	const id = useId();
	return (
		<>
			<CodeField
				label="Encrypted fields"
				description="Indicate which fields should be encrypted and whether they should be queryable."
				text={form.encryptedFields}
				onChangeText={encryptedFields => onChange({ encryptedFields })}
			/>
			<FormFieldContainer>
				<Label id={id} htmlFor="">
					KMS Provider
				</Label>
				<Description>
					Optional. If no keyId is specified in the encrypted fields config, Gannet will create new data keys for each
					encrypted field using the specified KMS.
				</Description>
				<RadioBoxGroup
					aria-labelledby={id}
					value={form.kmsProvider}
					onChange={({ target }) => onChange(chooseKMSProvider(target.value))}
				>
					{providers.map(provider => (
						<RadioBox key={provider} value={provider}>
							{getProviderLabel(provider)}
						</RadioBox>
					))}
				</RadioBoxGroup>
			</FormFieldContainer>
			<CodeField
				label="Key Encryption Key"
				description="Specify which key encryption key to use for creating new data encryption keys."
				text={form.keyEncryptionKey}
				onChangeText={keyEncryptionKey => onChange({ keyEncryptionKey })}
			/>
		</>
	);
}

interface CodeFieldProps {
	label: string;
	description: string;
	text: string;
	onChangeText: (text: string) => void;
}

/**
 * The visible label is a span and belongs to no control, so the editor gets the same words as its
 * aria-label. `text` and `onChangeText` reach it through the rest props.
 */
function CodeField({ label, description, ...editor }: CodeFieldProps) {
	return (
		<FormFieldContainer>
			<Label as="span">{label}</Label>
			<Description>{description}</Description>
			<CodemirrorMultilineEditor {...editor} aria-label={label} />
		</FormFieldContainer>
	);
}
