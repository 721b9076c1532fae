/*
 * Draws the providers of one KMS type as a list of cards, each with an editable name, the fields
 * of its type, TLS files unless these are switched off, and for local keys a button that makes
 * one. Provider values are not stored here: they are read from connectionOptions under the
 * provider's name, and changes leave through updateConnectionFormField and show once new props
 * arrive. Only a suffix being typed and a key just generated live in component state. The name
 * ties the parts together, so a rename changes where fields and TLS options are looked up.
 */
import type { AutoEncryptionOptions, ConnectionOptions } from '@gannet/connection-info';
import {
	Banner,
	Body,
	Button,
	css,
	FormFieldContainer,
	Icon,
	IconButton,
	KeylineCard,
	Label,
	spacing,
	TextArea,
	TextInput,
	useFocusInPlace,
	useKeptFocus,
} from '@gannet/gannet-components/page';
import { useId, useState } from 'react';
import type { ConnectionFormError } from '../../form-errors';
import { TextField } from './fields';
import {
	getFieldError,
	getFieldValue,
	KMS_PROVIDER_FIELDS,
	type KMSProviderType,
	nextKMSProviderName,
	toProviderName,
	validateProviderName,
} from './kms-providers';
import type { TabProps } from './tab-props';
import { TLSCertificateAuthority, TLSClientCertificate } from './tls-tab';

interface ProviderTypeProps extends Pick<TabProps, 'connectionOptions' | 'updateConnectionFormField'> {
	/** Those of the tab. */
	errors: ConnectionFormError[];
	/**
	 * Also the part of each provider name before the colon, which the name editor relies on when
	 * it cuts out the suffix.
	 */
	kmsProviderType: KMSProviderType;
	noTLS?: boolean;
	/**
	 * Handed on to TLSClientCertificate, where undefined counts as true, so only an explicit false
	 * takes the optional mark away.
	 */
	clientCertIsOptional?: boolean;
}

interface ProviderProps extends ProviderTypeProps {
	/**
	 * The full name, such as 'aws' or 'aws:2': the key of this provider in both kmsProviders and
	 * tlsOptions.
	 */
	kmsProviderName: string;
}

/**
 * Opacity keeps the hidden button in the tab order; with display: none it could not be focused,
 * and the :focus-visible rule would have nothing to match.
 */
const cardStyle = css({
	padding: spacing[400],
	marginBottom: spacing[400],
	// the button to remove a provider is there for whoever comes near, by pointer or by keyboard
	'& [data-removes]': { opacity: 0 },
	'&:hover [data-removes], & [data-removes]:focus-visible': { opacity: 1 },
});
const headerStyle = css({ display: 'flex', alignItems: 'center', justifyContent: 'space-between' });

/**
 * Cards are keyed by position but their fields by name. A rename therefore keeps the name editor
 * mounted, while the fields start afresh with new state. A single card has no remove button, so
 * the last provider cannot be removed from here.
 */
export function KMSProviderCardList({
	kmsProviderNames,
	...props
}: ProviderTypeProps & { kmsProviderNames: string[] }) {
	// Both are read without being taken out of props, because the spread below still has to hand
	// them to KMSProviderFields.
	const { kmsProviderType: type, updateConnectionFormField } = props;
	// Each name is validated against the others only. With ['aws', 'aws:1'], the card of 'aws:1'
	// is checked against ['aws'], so leaving the suffix at '1' passes, while emptying it collides
	// with 'aws'.
	return (
		<div>
			<div {...useKeptFocus({ hasRows: true })}>
				{kmsProviderNames.map((name, index) => (
					// Its place says which card it is: the name changes under the user's hands.
					<KeylineCard key={String(index)} className={cardStyle} data-testid={`kms-card-${name}`}>
						<div className={headerStyle}>
							<KMSProviderCardName
								kmsProviderName={name}
								kmsProviderType={type}
								validateName={suffix =>
									validateProviderName(
										type,
										suffix,
										kmsProviderNames.filter(other => other !== name),
									)
								}
								onRename={newName => updateConnectionFormField({ type: 'rename-csfle-kms-provider', name, newName })}
							/>
							{kmsProviderNames.length > 1 && (
								<IconButton
									aria-label="Remove KMS provider"
									data-removes
									onClick={() => updateConnectionFormField({ type: 'remove-csfle-kms-provider', name })}
								>
									<Icon glyph="Trash" role="presentation" />
								</IconButton>
							)}
						</div>
						<KMSProviderFields key={name} {...props} kmsProviderName={name} />
					</KeylineCard>
				))}
			</div>
			<Button
				size="small"
				leftGlyph={<Icon glyph="Plus" role="presentation" />}
				onClick={() =>
					updateConnectionFormField({
						type: 'add-new-csfle-kms-provider',
						name: nextKMSProviderName(type, kmsProviderNames),
					})
				}
				data-testid="csfle-add-new-kms-provider-button"
			>
				Add item
			</Button>
		</div>
	);
}

const nameStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });

/** The provider's name, and the field in which its suffix changes. */
function KMSProviderCardName({
	kmsProviderName,
	kmsProviderType,
	validateName,
	onRename,
}: {
	kmsProviderName: string;
	kmsProviderType: KMSProviderType;
	/**
	 * Gets the suffix alone and returns the message to show, or undefined when the name can be
	 * used.
	 */
	validateName: (suffix: string) => string | undefined;
	/**
	 * Gets the full name, type included, unlike validateName.
	 */
	onRename: (name: string) => void;
}) {
	// The hooks stand above the early return because React needs them to run in the same order on
	// each render, whether or not the name is being edited.
	const labelId = useId();
	// Undefined means that the name is only shown. An empty string is an edit in progress with an
	// empty suffix, so the test below compares with undefined rather than checking for a falsy
	// value.
	const [suffix, setSuffix] = useState<string>();
	const focusInPlace = useFocusInPlace();

	if (suffix === undefined) {
		// Editing starts from what follows the type and its colon: 'aws:2'.slice(4) gives '2', and
		// plain 'aws' gives ''.
		return (
			<div className={nameStyle}>
				<Label as="span">KMS Name</Label>
				<Body>{kmsProviderName}</Body>
				<IconButton
					ref={focusInPlace}
					aria-label="Edit KMS provider name"
					onClick={() => setSuffix(kmsProviderName.slice(kmsProviderType.length + 1))}
				>
					<Icon glyph="Edit" role="presentation" />
				</IconButton>
			</div>
		);
	}
	const error = validateName(suffix);
	// Runs on blur and on Enter. While there is an error nothing is sent and the field stays open
	// with its message, so a refused name does not reach onRename.
	function commit() {
		// The second test is for the type checker: the narrowing by the early return above does
		// not carry into a hoisted function.
		if (error || suffix === undefined) return;
		setSuffix(undefined);
		onRename(toProviderName(kmsProviderType, suffix));
	}
	return (
		<div className={nameStyle}>
			<Label as="span" id={labelId}>
				KMS Name
			</Label>
			<Body>{kmsProviderType}:</Body>
			<TextInput
				ref={focusInPlace}
				aria-labelledby={labelId}
				spellCheck={false}
				autoComplete="off"
				value={suffix}
				state={error ? 'error' : 'none'}
				errorMessage={error}
				onChange={({ target }) => setSuffix(target.value)}
				onBlur={commit}
				onKeyDown={event => {
					// While an input method is composing, Enter accepts the composed text and must
					// not end the edit.
					if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
					event.preventDefault(); // else the whole form would be sent
					commit();
				}}
				data-testid="csfle-kms-card-name"
			/>
		</div>
	);
}

function KMSProviderFields(props: ProviderProps) {
	const { connectionOptions, errors, kmsProviderName, kmsProviderType, noTLS, updateConnectionFormField } = props;
	// The empty object lets getFieldValue and KMSTLSOptions work when no encryption options exist
	// yet; fields then show ''.
	const autoEncryptionOptions = connectionOptions.fleOptions?.autoEncryption ?? {};
	const handleFieldChanged = (key: string, value: string) =>
		updateConnectionFormField({ type: 'update-csfle-kms-param', kmsProviderName, key, value });
	return (
		<>
			{KMS_PROVIDER_FIELDS[kmsProviderType].map(field => {
				const { name, label, description, kind, optional } = field;
				// Messages exist only for the local key and the kmip endpoint. Neither is a
				// textarea, which is why the branch below passes no error on.
				const { message, isMarked } = getFieldError(errors, kmsProviderType, kmsProviderName, name);
				const common = { label, description, value: getFieldValue(autoEncryptionOptions, kmsProviderName, field) };
				if (kind === 'textarea') {
					return (
						<FormFieldContainer key={name}>
							<TextArea
								{...common}
								spellCheck={false}
								autoComplete="off"
								onChange={({ target }) => handleFieldChanged(name, target.value)}
							/>
						</FormFieldContainer>
					);
				}
				return (
					<TextField
						{...common}
						key={name}
						type={kind}
						optional={optional}
						error={message}
						isMarked={isMarked}
						onChange={value => handleFieldChanged(name, value)}
						data-testid={`csfle-kms-${kmsProviderName}-${name}`}
					/>
				);
			})}
			{!noTLS && <KMSTLSOptions {...props} autoEncryptionOptions={autoEncryptionOptions} />}
			{kmsProviderType === 'local' && (
				<KMSLocalKeyGenerator
					kmsProviderName={kmsProviderName}
					connectionOptions={connectionOptions}
					handleFieldChanged={handleFieldChanged}
				/>
			)}
		</>
	);
}

/**
 * Reuses the pickers of the TLS tab, but reads and writes the entry of one provider instead of the
 * connection string's parameters.
 */
function KMSTLSOptions({
	autoEncryptionOptions: { tlsOptions },
	kmsProviderName,
	clientCertIsOptional,
	updateConnectionFormField,
}: ProviderProps & { autoEncryptionOptions: AutoEncryptionOptions }) {
	// A provider without TLS options has no entry, so all three values are then undefined and the
	// pickers show no file.
	const { tlsCAFile, tlsCertificateKeyFile, tlsCertificateKeyFilePassword } = tlsOptions?.[kmsProviderName] ?? {};
	// The value is null when a picker is cleared; the password sends a string, empty at the least.
	const update = (key: string, value: string | null) =>
		updateConnectionFormField({ type: 'update-csfle-kms-tls-param', kmsProviderName, key, value });
	return (
		<>
			<TLSCertificateAuthority
				tlsCAFile={tlsCAFile}
				displayDatabaseConnectionUserHints={false}
				handleTlsOptionChanged={update}
			/>
			<TLSClientCertificate
				tlsCertificateKeyFile={tlsCertificateKeyFile}
				tlsCertificateKeyFilePassword={tlsCertificateKeyFilePassword}
				displayDatabaseConnectionUserHints={false}
				optional={clientCertIsOptional}
				updateTLSClientCertificate={path => update('tlsCertificateKeyFile', path)}
				updateTLSClientCertificatePassword={password => update('tlsCertificateKeyFilePassword', password)}
			/>
		</>
	);
}

const generatorStyle = css({ display: 'grid', justifyItems: 'start', gap: spacing[200] });

/** Makes a key for whoever has none. It is shown, and needs to be kept. */
function KMSLocalKeyGenerator({
	kmsProviderName,
	connectionOptions: { fleOptions },
	handleFieldChanged,
}: {
	kmsProviderName: string;
	connectionOptions: ConnectionOptions;
	handleFieldChanged: (key: string, value: string) => void;
}) {
	// Kept only to recognise the key that was made here. Since the fields are keyed by provider
	// name, a rename drops it and the banners go away.
	const [generatedKey, setGeneratedKey] = useState<string>();
	const key = fleOptions?.autoEncryption?.kmsProviders?.[kmsProviderName]?.key;
	// The banners show only while the stored key equals the generated one, so editing the field by
	// hand hides them. The button is disabled once a key has a length, which keeps a click from
	// replacing it.
	return (
		<div className={generatorStyle}>
			<Button
				disabled={Boolean(key?.length)}
				onClick={() => {
					// 96 bytes is the length that the description of the local key field asks for.
					const bytes = crypto.getRandomValues(new Uint8Array(96));
					// btoa takes one character per byte, so each byte becomes a character code
					// from 0 to 255 first. 96 bytes give 128 base64 characters, without padding.
					const newKey = btoa(String.fromCharCode(...bytes));
					setGeneratedKey(newKey);
					handleFieldChanged('key', newKey);
				}}
				data-testid="generate-local-key-button"
			>
				Generate Random Key
			</Button>
			{generatedKey !== undefined && generatedKey === key && (
				<>
					<Banner>
						This key will be used to encrypt data stored in the database. Without it, encrypted data cannot be accessed.
					</Banner>
					{!fleOptions?.storeCredentials && (
						<Banner variant="warning">
							Gannet does not save KMS credentials by default. Copy and save the key in an external location.
						</Banner>
					)}
				</>
			)}
		</div>
	);
}
