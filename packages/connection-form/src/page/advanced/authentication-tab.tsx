import { makerPage } from '@gannet/gannet-build-settings';
import { Banner, Checkbox, FormFieldContainer } from '@gannet/gannet-components/page';
import { type ComponentType, useState } from 'react';
import {
	getAuthMechanismProperties,
	getConnectionStringPassword,
	getConnectionStringUsername,
} from '../../connection-string-parts';
import { errorMessageByFieldName } from '../../form-errors';
import { useConnectionFormSetting } from '../connection-form-settings';
import { Choices, TextField } from './fields';
import { AuthenticationOIDC } from './oidc-options';
import type { TabProps } from './tab-props';

interface AuthMethod {
	title: string;
	id: string;
	Form: ComponentType<TabProps>;
}

export function AuthenticationTab(props: TabProps) {
	const enableOidc = useConnectionFormSetting('enableOidc');
	const showOIDCAuth = useConnectionFormSetting('showOIDCAuth');
	const showKerberosAuth = useConnectionFormSetting('showKerberosAuth');
	const methods = AUTH_METHODS.filter(
		({ id }) => (id !== 'VELTODB-OIDC' || (enableOidc && showOIDCAuth)) && (id !== 'GSSAPI' || showKerberosAuth),
	);
	const mechanism = readMechanism(props);
	const method = methods.find(({ id }) => id === mechanism) ?? (methods[0] as AuthMethod);
	return (
		<>
			<Choices
				label="Authentication Method"
				choices={methods.map(({ id, title }) => ({ value: id, title }))}
				value={method.id}
				onChange={id =>
					props.updateConnectionFormField({
						type: 'update-auth-mechanism',
						authMechanism: id === 'DEFAULT' ? null : id,
					})
				}
				data-testid="authentication-method-radio-box-group"
			/>
			<method.Form {...props} />
		</>
	);
}

const readMechanism = ({ connectionStringUrl: { searchParams } }: TabProps) =>
	(searchParams.get('authMechanism') ?? '').toUpperCase();

/** A field for the name or the password with which the user signs in. */
const Credential = ({
	kind,
	label,
	errorName = '',
	optional,
	errors,
	connectionStringUrl,
	updateConnectionFormField,
}: TabProps & { kind: 'username' | 'password'; label: string; errorName?: string; optional?: boolean }) => {
	const isName = kind === 'username';
	return (
		<TextField
			label={label}
			type={isName ? undefined : 'password'}
			optional={optional}
			value={(isName ? getConnectionStringUsername : getConnectionStringPassword)(connectionStringUrl)}
			error={errorMessageByFieldName(errors, errorName)}
			onChange={text =>
				updateConnectionFormField(
					isName ? { type: 'update-username', username: text } : { type: 'update-password', password: text },
				)
			}
			data-testid={`connection-${kind}-input`}
		/>
	);
};

/** A field for one of the mechanism's properties. */
const Property = ({
	name,
	label,
	type,
	connectionStringUrl,
	updateConnectionFormField,
}: TabProps & { name: string; label: string; type?: 'password' }) => (
	<TextField
		label={label}
		type={type}
		optional
		value={getAuthMechanismProperties(connectionStringUrl).get(name) ?? ''}
		onChange={value => updateConnectionFormField({ type: 'update-auth-mechanism-property', key: name, value })}
	/>
);

const scramMechanisms = [
	{ value: 'DEFAULT', title: 'Default' },
	{ value: 'SCRAM-SHA-1', title: 'SCRAM-SHA-1' },
	{ value: 'SCRAM-SHA-256', title: 'SCRAM-SHA-256' },
];

function AuthenticationDefault(props: TabProps) {
	const { connectionStringUrl, updateConnectionFormField } = props;
	const mechanism = readMechanism(props);
	return (
		<>
			<Credential {...props} kind="username" label="Username" errorName="username" optional />
			<Credential {...props} kind="password" label="Password" errorName="password" optional />
			<TextField
				label="Authentication Database"
				help={{
					name: 'Authentication Database Documentation',
					href: makerPage('/docs/manual/reference/connection-string/#urioption.authSource'),
				}}
				optional
				value={connectionStringUrl.searchParams.get('authSource') ?? ''}
				onChange={value =>
					updateConnectionFormField(
						value
							? { type: 'update-search-param', currentKey: 'authSource', value }
							: { type: 'delete-search-param', key: 'authSource' },
					)
				}
			/>
			<Choices
				label="Authentication Mechanism"
				choices={scramMechanisms}
				value={scramMechanisms.some(({ value }) => value === mechanism) ? mechanism : 'DEFAULT'}
				onChange={value =>
					updateConnectionFormField({ type: 'update-search-param', currentKey: 'authMechanism', value })
				}
			/>
		</>
	);
}

const AuthenticationX509 = () => (
	<Banner>
		X.509 Authentication type requires a <b>Client Certificate</b> to work. Make sure to enable TLS and add one in the{' '}
		<b>TLS/SSL</b> tab.
	</Banner>
);

const canonicalizations = [
	{ value: 'none', title: 'None' },
	{ value: 'forward', title: 'Forward' },
	{ value: 'forwardAndReverse', title: 'Forward and reverse' },
];

function AuthenticationGSSAPI(props: TabProps) {
	const { connectionStringUrl, updateConnectionFormField } = props;
	const properties = getAuthMechanismProperties(connectionStringUrl);
	const password = getConnectionStringPassword(connectionStringUrl);
	const showKerberosPasswordField = useConnectionFormSetting('showKerberosPasswordField');
	const [wantsPassword, setWantsPassword] = useState(false);
	const hasPassword = wantsPassword || password !== '';
	return (
		<>
			<Credential {...props} kind="username" label="Principal" errorName="kerberosPrincipal" />
			<Property {...props} name="SERVICE_NAME" label="Service Name" />
			<Choices
				label="Canonicalize Host Name"
				choices={canonicalizations}
				value={properties.get('CANONICALIZE_HOST_NAME') || 'none'}
				onChange={value =>
					updateConnectionFormField({
						type: 'update-auth-mechanism-property',
						key: 'CANONICALIZE_HOST_NAME',
						value: value === 'none' ? '' : value,
					})
				}
			/>
			<Property {...props} name="SERVICE_REALM" label="Service Realm" />
			{showKerberosPasswordField && (
				<FormFieldContainer>
					<Checkbox
						label="Provide password directly"
						checked={hasPassword}
						onChange={({ target }) => {
							setWantsPassword(target.checked);
							if (!target.checked) updateConnectionFormField({ type: 'update-password', password: '' });
						}}
					/>
				</FormFieldContainer>
			)}
			{showKerberosPasswordField && hasPassword && <Credential {...props} kind="password" label="Password" optional />}
		</>
	);
}

const AuthenticationPlain = (props: TabProps) => (
	<>
		<Credential {...props} kind="username" label="Username" errorName="username" />
		<Credential {...props} kind="password" label="Password" errorName="password" />
	</>
);

const AuthenticationAWS = (props: TabProps) => (
	<>
		<Credential {...props} kind="username" label="AWS Access Key Id" />
		<Credential {...props} kind="password" label="AWS Secret Access Key" optional />
		<Property {...props} name="AWS_SESSION_TOKEN" label="AWS Session Token" type="password" />
	</>
);

/** Ids are what the connection string says, but for the first. */
const AUTH_METHODS: readonly AuthMethod[] = [
	{ title: 'Username/Password', id: 'DEFAULT', Form: AuthenticationDefault },
	{ title: 'OIDC', id: 'VELTODB-OIDC', Form: AuthenticationOIDC },
	{ title: 'X.509', id: 'VELTODB-X509', Form: AuthenticationX509 },
	{ title: 'Kerberos', id: 'GSSAPI', Form: AuthenticationGSSAPI },
	{ title: 'LDAP', id: 'PLAIN', Form: AuthenticationPlain },
	{ title: 'AWS IAM', id: 'VELTODB-AWS', Form: AuthenticationAWS },
];
