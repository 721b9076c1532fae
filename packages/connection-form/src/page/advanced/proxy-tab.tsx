/*
 * Lets the user pick one way to reach the cluster, directly, through SSH or through a proxy, and
 * shows the form of that way. The first choice is worked out from the connection options and the
 * connection string; after that it is local state. Each switch sends one update naming the options
 * to drop, then shows the new form. SSH values live in connectionOptions.sshTunnel, Socks5 values
 * in the search parameters of the connection string.
 */
import type { SSHTunnelOptions } from '@gannet/connection-info';
import { Body, FilePickerDialog, FormFieldContainer } from '@gannet/gannet-components/page';
import { type ComponentType, useId, useState } from 'react';
import type { ConnectionFormFieldUpdate } from '../../field-updates';
import { errorMessageByFieldName, fieldHasError } from '../../form-errors';
import { useConnectionFormSetting } from '../connection-form-settings';
import { Choices, ProxySettingsText, TextField } from './fields';
import type { TabProps } from './tab-props';

interface ProxyMethod {
	title: string;
	id: 'none' | 'password' | 'identity' | 'socks' | 'app-proxy';
	/**
	 * Absent for 'none', which has nothing to fill in.
	 */
	Form?: ComponentType<TabProps>;
}

/** The way that the options name when the tab opens; later the user's choice alone counts. */
function findMethodId({ connectionStringUrl: { searchParams }, connectionOptions }: TabProps): ProxyMethod['id'] {
	const { sshTunnel, useApplicationLevelProxy } = connectionOptions;
	// Proxy parameters in the connection string come first, ahead of the application proxy and
	// SSH. An empty parameter does not count.
	if (proxyFields.some(({ key }) => searchParams.get(key))) return 'socks';
	if (useApplicationLevelProxy) return 'app-proxy';
	// A tunnel object whose values are all empty, such as { host: '' }, counts as no tunnel.
	if (!sshTunnel || !Object.values(sshTunnel).some(Boolean)) return 'none';
	// A passphrase alone is enough for 'identity'. Anything else that is filled in, even just a
	// host, means 'password'.
	return sshTunnel.identityKeyFile || sshTunnel.identityKeyPassphrase ? 'identity' : 'password';
}

/** Takes away what belongs to other ways. */
function getSwitchType(id: ProxyMethod['id'], left: ProxyMethod['id']) {
	if (id === 'app-proxy') return 'remove-proxy-options-and-set-app-proxy';
	// Both SSH ways get the same update, which does not name the SSH options, as they share host,
	// port and username.
	if (id === 'password' || id === 'identity') return 'remove-proxy-options-and-app-proxy';
	if (id === 'none' && left === 'socks') return 'remove-proxy-options-and-app-proxy';
	if (id === 'none' && left === 'app-proxy') return 'remove-app-proxy';
	// Reached when going to 'socks' from any way, and to 'none' from an SSH way.
	return 'remove-ssh-options-and-app-proxy';
}

export function ProxyAndSshTab(props: TabProps) {
	const showProxySettings = useConnectionFormSetting('showProxySettings');
	const methods = PROXY_METHODS.filter(({ id }) => id !== 'app-proxy' || showProxySettings);
	// The initializer runs only on mount. Deriving the id on each render would throw the user back
	// to 'none' right after choosing an SSH way, as its fields are still empty.
	const [id, setId] = useState(() => findMethodId(props));
	// When the options name the application proxy but the setting hides it, no method matches and
	// 'None' is shown. It passes the filter and stands first, so the fallback exists.
	const method = methods.find(method => method.id === id) ?? (methods[0] as ProxyMethod);
	return (
		<>
			<Choices
				label="SSH Tunnel/Proxy Method"
				choices={methods.map(({ id, title }) => ({ value: id, title }))}
				value={method.id}
				onChange={value => {
					const next = value as ProxyMethod['id'];
					// Uses method.id, the way actually on display, which differs from id when the
					// fallback above applied.
					props.updateConnectionFormField({ type: getSwitchType(next, method.id) } as ConnectionFormFieldUpdate);
					setId(next);
				}}
				data-testid="ssh-options-radio-box-group"
			/>
			{method.Form && <method.Form {...props} />}
		</>
	);
}

/**
 * The key names the value in sshTunnel, errorName the field in the form's errors; the two differ,
 * as in 'host' and 'sshHostname'.
 */
type SSHField = { key: keyof SSHTunnelOptions; label: string; type?: string; optional?: true; errorName?: string };
const sshFields: SSHField[] = [
	{ key: 'host', label: 'SSH Hostname', errorName: 'sshHostname' },
	{ key: 'port', label: 'SSH Port', type: 'number' },
	{ key: 'username', label: 'SSH Username', errorName: 'sshUsername' },
];
const sshPassword: SSHField = {
	key: 'password',
	label: 'SSH Password',
	type: 'password',
	optional: true,
	errorName: 'sshPassword',
};
const sshPassphrase: SSHField = {
	key: 'identityKeyPassphrase',
	label: 'SSH Passphrase',
	type: 'password',
	optional: true,
};

/**
 * Takes key and errorName out before the spread, so only display props reach TextField. String()
 * is there for values such as a numeric port; a missing one becomes ''.
 */
const SshFields = ({
	fields,
	errors,
	connectionOptions: { sshTunnel },
	updateConnectionFormField,
}: TabProps & { fields: SSHField[] }) =>
	fields.map(({ key, errorName = '', ...field }) => (
		<TextField
			{...field}
			key={key}
			value={String(sshTunnel?.[key] ?? '')}
			error={errorMessageByFieldName(errors, errorName)}
			onChange={value => updateConnectionFormField({ type: 'update-ssh-options', key, value })}
			data-testid={key}
		/>
	));

const SshTunnelPasswordForm = (props: TabProps) => <SshFields {...props} fields={[...sshFields, sshPassword]} />;

function SshTunnelIdentityForm(props: TabProps) {
	const { errors, connectionOptions, updateConnectionFormField } = props;
	const path = connectionOptions.sshTunnel?.identityKeyFile;
	// The passphrase gets its own SshFields so that the file picker can stand between it and the
	// shared fields. Clearing the picker sends undefined as the value.
	return (
		<>
			<SshFields {...props} fields={sshFields} />
			<FormFieldContainer>
				<FilePickerDialog
					id={useId()}
					label="SSH Identity File"
					dataTestId="identityKeyFile"
					mode="open"
					values={path ? [path] : undefined}
					error={fieldHasError(errors, 'sshIdentityKeyFile')}
					errorMessage={errorMessageByFieldName(errors, 'sshIdentityKeyFile')}
					onChange={([value]) =>
						updateConnectionFormField({ type: 'update-ssh-options', key: 'identityKeyFile', value })
					}
				/>
			</FormFieldContainer>
			<SshFields {...props} fields={[sshPassphrase]} />
		</>
	);
}

/**
 * These keys are search parameter names, used both to draw the form and to recognise 'socks' in
 * findMethodId.
 */
const proxyFields: { key: string; label: string; type?: string; optional?: true; errorName?: string }[] = [
	{ key: 'proxyHost', label: 'Proxy Hostname', errorName: 'proxyHostname' },
	{ key: 'proxyPort', label: 'Proxy Tunnel Port', type: 'number', optional: true },
	{ key: 'proxyUsername', label: 'Proxy Username', optional: true },
	{ key: 'proxyPassword', label: 'Proxy Password', type: 'password', optional: true },
];

/**
 * An emptied field deletes its parameter instead of leaving an empty one in the connection string.
 */
const Socks5ProxyForm = ({ errors, connectionStringUrl, updateConnectionFormField }: TabProps) =>
	proxyFields.map(({ key, errorName = '', ...field }) => (
		<TextField
			{...field}
			key={key}
			value={connectionStringUrl.searchParams.get(key) ?? ''}
			error={errorMessageByFieldName(errors, errorName)}
			onChange={value =>
				updateConnectionFormField(
					value ? { type: 'update-search-param', currentKey: key, value } : { type: 'delete-search-param', key },
				)
			}
			data-testid={key}
		/>
	));

const AppProxyForm = ({ openSettingsModal }: TabProps) =>
	openSettingsModal && (
		<Body>
			<ProxySettingsText onOpen={() => openSettingsModal('proxy')} purpose="for communicating with the cluster." />
		</Body>
	);

/**
 * The order is that of the choices, and 'None' has to stay first for the fallback in
 * ProxyAndSshTab. The list stands below the forms because constants such as Socks5ProxyForm cannot
 * be read before they are initialized.
 */
const PROXY_METHODS: readonly ProxyMethod[] = [
	{ title: 'None', id: 'none' },
	{ title: 'SSH with Password', id: 'password', Form: SshTunnelPasswordForm },
	{ title: 'SSH with Identity File', id: 'identity', Form: SshTunnelIdentityForm },
	{ title: 'Socks5', id: 'socks', Form: Socks5ProxyForm },
	{ title: 'Application-level Proxy', id: 'app-proxy', Form: AppProxyForm },
];
