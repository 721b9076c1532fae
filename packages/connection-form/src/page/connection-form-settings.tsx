import mapValues from 'lodash/mapValues';
import { createContext, type ReactNode, useContext } from 'react';

const defaults = {
	showFavoriteActions: true,
	showPersonalisationForm: true,
	showHelpCardsInForm: true,
	/** Hides the secrets of connections that are saved, and with them the connection string's editor. */
	protectConnectionStrings: false,
	/** New connections begin with a locked connection string. */
	protectConnectionStringsForNewConnections: false,
	/** What every connection gets, whatever its own connection string says. */
	forceConnectionOptions: [] as [name: string, value: string][],
	showKerberosPasswordField: false,
	showOIDCDeviceAuthFlow: false,
	enableOidc: false,
	enableDebugUseCsfleSchemaMap: false,
	showOIDCAuth: true,
	showKerberosAuth: true,
	showCSFLE: true,
	/** Whether a connection can go through the application's proxy. */
	showProxySettings: true,
	saveAndConnectLabel: 'Save & Connect',
};

type Settings = typeof defaults;

/** What the owner of a form can decide. */
export type ConnectionFormSettings = { [Name in keyof Settings]?: Settings[Name] | null };

const SettingsContext = createContext(defaults);

export const useConnectionFormSetting = <Name extends keyof Settings>(name: Name): Settings[Name] =>
	useContext(SettingsContext)[name];

export function ConnectionFormSettingsProvider({
	settings,
	children,
}: {
	settings: ConnectionFormSettings;
	children: ReactNode;
}) {
	const value = mapValues(defaults, (byDefault, name) => settings[name as keyof Settings] ?? byDefault) as Settings;
	return <SettingsContext value={value}>{children}</SettingsContext>;
}
