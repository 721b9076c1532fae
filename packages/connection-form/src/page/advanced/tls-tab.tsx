/*
 * Edits the TLS parameters of the connection string: whether TLS is used, the certificate files,
 * and the options that relax validation. The tab has no state of its own; it reads the search
 * parameters on each render and sends changes through updateConnectionFormField. The two
 * certificate components know nothing of the connection string and get values and callbacks from
 * outside, so the KMS provider cards use them as well, without the hints for database users.
 */
import type { ConnectionString } from '@gannet/connection-string';
import { makerPage } from '@gannet/gannet-build-settings';
import { Checkbox, Description, FilePickerDialog, FormFieldContainer } from '@gannet/gannet-components/page';
import { useId } from 'react';
import { Choices, TextField } from './fields';
import type { TabProps } from './tab-props';

/**
 * The values are those that readTLSOption returns and that the 'update-tls' action takes.
 */
const tlsChoices = [
	{ value: 'DEFAULT', title: 'Default' },
	{ value: 'ON', title: 'On' },
	{ value: 'OFF', title: 'Off' },
];

/** What the connection string says; nothing when it contradicts itself. */
function readTLSOption({ searchParams }: ConnectionString): string {
	const [tls, ssl] = ['tls', 'ssl'].map(name => searchParams.get(name));
	if (tls === null && ssl === null) return 'DEFAULT';
	// An empty string matches none of tlsChoices. So tls=true with ssl=false selects nothing,
	// while both set to true reads as 'ON'.
	if (tls !== null && ssl !== null && tls !== ssl) return '';
	// Either parameter will do when only one is there. A value other than 'true' or 'false' also
	// ends up as ''.
	return (
		new Map([
			['true', 'ON'],
			['false', 'OFF'],
		]).get(tls ?? ssl ?? '') ?? ''
	);
}

/**
 * Each name serves as the search parameter, the label and the test id at once, so it has to match
 * the connection string option exactly.
 */
const insecureOptions = [
	{
		name: 'tlsInsecure',
		description: 'This includes tlsAllowInvalidHostnames and tlsAllowInvalidCertificates.',
	},
	{
		name: 'tlsAllowInvalidHostnames',
		description: 'Disable the validation of the hostnames in the certificate presented by the veltod/veltos instance.',
	},
	{
		name: 'tlsAllowInvalidCertificates',
		description: 'Disable the validation of the server certificates.',
	},
];

export function TLSTab({ connectionStringUrl, updateConnectionFormField }: TabProps) {
	const { searchParams } = connectionStringUrl;
	const tlsOption = readTLSOption(connectionStringUrl);
	// Only an explicit off disables the rest; with the default or a contradictory setting the
	// options stay editable.
	const disabled = tlsOption === 'OFF';
	// Null stands for an option that is no longer set, from a cleared file picker or an unticked
	// box.
	const update = (key: string, value: string | null) =>
		updateConnectionFormField({ type: 'update-tls-option', key, value });
	// A box is ticked only when its parameter is exactly 'true', and unticking sends null rather
	// than 'false', so that the option is unset instead of spelled out.
	return (
		<>
			<Choices
				label="SSL/TLS Connection"
				help={{
					name: 'TLS/SSL Option Documentation',
					href: makerPage('/docs/manual/reference/connection-string/#tls-options'),
				}}
				choices={tlsChoices}
				value={tlsOption}
				onChange={value =>
					updateConnectionFormField({ type: 'update-tls', tlsOption: value as 'ON' | 'OFF' | 'DEFAULT' })
				}
				data-testid="connection-tls-enabled-radio-group"
			/>
			<TLSCertificateAuthority
				tlsCAFile={searchParams.get('tlsCAFile')}
				disabled={disabled}
				handleTlsOptionChanged={update}
			/>
			<TLSClientCertificate
				tlsCertificateKeyFile={searchParams.get('tlsCertificateKeyFile')}
				tlsCertificateKeyFilePassword={searchParams.get('tlsCertificateKeyFilePassword')}
				disabled={disabled}
				updateTLSClientCertificate={path => update('tlsCertificateKeyFile', path)}
				updateTLSClientCertificatePassword={password => update('tlsCertificateKeyFilePassword', password)}
			/>
			{insecureOptions.map(({ name, description }) => (
				<FormFieldContainer key={name}>
					<Checkbox
						label={name}
						description={<Description disabled={disabled}>{description}</Description>}
						disabled={disabled}
						checked={searchParams.get(name) === 'true'}
						onChange={({ target }) => update(name, target.checked ? 'true' : null)}
						data-testid={`${name}-input`}
					/>
				</FormFieldContainer>
			))}
		</>
	);
}

const optionPage = (option: string) => makerPage(`/docs/manual/reference/connection-string/#urioption.${option}`);

interface FileProps {
	disabled?: boolean;
	/** Says what the file is for when somebody signs in to a database, and where to read about it. */
	displayDatabaseConnectionUserHints?: boolean;
}

/**
 * Hints are on unless switched off, so the TLS tab does not mention them and the KMS cards pass
 * false.
 */
export function TLSCertificateAuthority({
	tlsCAFile,
	disabled,
	displayDatabaseConnectionUserHints: hasHints = true,
	handleTlsOptionChanged,
}: FileProps & {
	tlsCAFile?: string | null;
	handleTlsOptionChanged: (key: 'tlsCAFile', path: string | null) => void;
}) {
	// A cleared picker yields no first path, which the default turns into null. An empty or
	// missing path is shown as no file, not as a file with an empty name.
	return (
		<FormFieldContainer>
			<FilePickerDialog
				id={useId()}
				label="Certificate Authority (.pem)"
				dataTestId="tlsCAFile-input"
				mode="open"
				optional
				disabled={disabled}
				showFileOnNewLine
				values={tlsCAFile ? [tlsCAFile] : undefined}
				onChange={([path = null]) => handleTlsOptionChanged('tlsCAFile', path)}
				{...(hasHints && { link: optionPage('tlsCAFile'), description: 'Learn More' })}
			/>
		</FormFieldContainer>
	);
}

/**
 * The file and its password have separate callbacks because they are stored under separate keys;
 * changing one does not touch the other here.
 */
export function TLSClientCertificate({
	tlsCertificateKeyFile,
	tlsCertificateKeyFilePassword,
	disabled,
	displayDatabaseConnectionUserHints: hasHints = true,
	optional = true,
	updateTLSClientCertificate,
	updateTLSClientCertificatePassword,
}: FileProps & {
	tlsCertificateKeyFile?: string | null;
	tlsCertificateKeyFilePassword?: string | null;
	/**
	 * Concerns the file alone: the password below is optional in either case, since a key need not
	 * be encrypted.
	 */
	optional?: boolean;
	updateTLSClientCertificate: (path: string | null) => void;
	/**
	 * Unlike the path this is never null; emptying the field passes ''.
	 */
	updateTLSClientCertificatePassword: (password: string) => void;
}) {
	// The hints are spread after the other props and add the X.509 note and the link; without them
	// neither prop is set.
	return (
		<>
			<FormFieldContainer>
				<FilePickerDialog
					id={useId()}
					label="Client Certificate and Key (.pem)"
					dataTestId="tlsCertificateKeyFile-input"
					mode="open"
					optional={optional}
					disabled={disabled}
					showFileOnNewLine
					values={tlsCertificateKeyFile ? [tlsCertificateKeyFile] : undefined}
					onChange={([path = null]) => updateTLSClientCertificate(path)}
					{...(hasHints && {
						optionalMessage: 'Optional (required with X.509 auth)',
						link: optionPage('tlsCertificateKeyFile'),
						description: 'Learn More',
					})}
				/>
			</FormFieldContainer>
			<TextField
				label="Client Key Password"
				type="password"
				optional
				disabled={disabled}
				value={tlsCertificateKeyFilePassword ?? ''}
				onChange={updateTLSClientCertificatePassword}
				data-testid="tlsCertificateKeyFilePassword-input"
			/>
		</>
	);
}
