/*
 * Draws the username and the OIDC options of the authentication settings. The username is read
 * from the connection string, the rest from connectionOptions.oidc, and changes go out through
 * updateConnectionFormField, so nothing is kept in state here. Two options are stored in the
 * negative and shown in the positive, and two are shown only when settings allow it.
 */
import type { OIDCOptions } from '@gannet/connection-info';
import { Accordion, Checkbox, FormFieldContainer } from '@gannet/gannet-components/page';
import type { ReactNode } from 'react';
import { getConnectionStringUsername } from '../../connection-string-parts';
import { errorMessageByFieldName } from '../../form-errors';
import { useConnectionFormSetting } from '../connection-form-settings';
import { ProxySettingsText, TextField } from './fields';
import type { TabProps } from './tab-props';

/**
 * The proxy option also needs openSettingsModal, because its description contains a way to open
 * the settings; without that callback it is left out even when the setting is on.
 */
export function AuthenticationOIDC({
	errors,
	connectionStringUrl,
	connectionOptions,
	updateConnectionFormField,
	openSettingsModal,
}: TabProps) {
	const showProxySettings = useConnectionFormSetting('showProxySettings');
	const showOIDCDeviceAuthFlow = useConnectionFormSetting('showOIDCDeviceAuthFlow');
	// The defaults let a connection without OIDC options render: text is empty, and each box shows
	// what an unset option means.
	const { oidc = {} } = connectionOptions;
	const { allowedFlows = [] } = oidc;
	// The key is checked against OIDCOptions but the value is unknown, so the compiler does not
	// notice a value of the wrong type for its key.
	const update = (key: keyof OIDCOptions, value: unknown) =>
		updateConnectionFormField({ type: 'update-oidc-param', key, value });
	// What remains when the device flow is unticked: ['auth-code', 'device-auth'] leaves
	// ['auth-code'].
	const otherFlows = allowedFlows.filter(flow => flow !== 'device-auth');
	// The nonce and proxy boxes are inverted both when read and when written: an unset
	// skipNonceInAuthCodeRequest shows a ticked box, and unticking it sends true. Ticking the
	// device flow sends a list with both flows, replacing the former one. Unticking sends the
	// remaining flows, or false instead of an empty list when 'device-auth' was the only one.
	return (
		<>
			<TextField
				label="Username"
				optional
				value={getConnectionStringUsername(connectionStringUrl)}
				error={errorMessageByFieldName(errors, 'username')}
				onChange={username => updateConnectionFormField({ type: 'update-username', username })}
			/>
			<Accordion text="OIDC Options" data-testid="oidc-advanced-options">
				<TextField
					label="Auth Code Flow Redirect URI"
					description="This value needs to match the configuration of the Identity Provider used by the server."
					optional
					value={oidc.redirectURI ?? ''}
					onChange={value => update('redirectURI', value)}
				/>
				<Option
					label="Consider Target Endpoint Trusted"
					description="Allow connecting when the target endpoint is not in the list of endpoints that are considered trusted by default. Only use this option when connecting to servers that you trust."
					checked={Boolean(oidc.enableUntrustedEndpoints)}
					onChange={isChecked => update('enableUntrustedEndpoints', isChecked)}
				/>
				<Option
					label="Use ID token instead of Access Token"
					description="Use ID tokens instead of access tokens to work around misconfigured or broken identity providers. This will only work if the server is configured correspondingly."
					checked={Boolean(oidc.passIdTokenAsAccessToken)}
					onChange={isChecked => update('passIdTokenAsAccessToken', isChecked)}
				/>
				<Option
					label="Send a nonce in the Auth Code Request"
					description="Include a random nonce as part of the auth code request to prevent replay attacks. This should only be disabled in cases where the OIDC provider doesn't support it as the nonce is an important security component."
					checked={!oidc.skipNonceInAuthCodeRequest}
					onChange={isChecked => update('skipNonceInAuthCodeRequest', !isChecked)}
				/>
				{showProxySettings && openSettingsModal && (
					<Option
						label="Use Application-Level Proxy Settings"
						description={
							<ProxySettingsText
								onOpen={() => openSettingsModal('proxy')}
								purpose="for communicating with the identity provider. If not chosen, the same proxy (if any) is used for connecting to both the cluster and the identity provider."
							/>
						}
						checked={!oidc.shareProxyWithConnection}
						onChange={isChecked => update('shareProxyWithConnection', !isChecked)}
					/>
				)}
				{showOIDCDeviceAuthFlow && (
					<Option
						label="Enable Device Authentication Flow"
						description="Less secure authentication flow that can be used as a fallback when browser-based authentication is unavailable."
						checked={allowedFlows.includes('device-auth')}
						onChange={isChecked =>
							update('allowedFlows', isChecked ? ['auth-code', 'device-auth'] : otherFlows.length > 0 && otherFlows)
						}
					/>
				)}
			</Accordion>
		</>
	);
}

/**
 * Turns the checkbox's change event into a plain boolean, so callers can negate it or pass it
 * straight to update.
 */
const Option = ({
	onChange,
	...props
}: {
	label: string;
	/**
	 * A node rather than a string, since the proxy option puts a component here.
	 */
	description: ReactNode;
	checked: boolean;
	onChange: (isChecked: boolean) => void;
}) => (
	<FormFieldContainer>
		<Checkbox {...props} onChange={({ target }) => onChange(target.checked)} />
	</FormFieldContainer>
);
