/*
 * Turns saved connection options into those used to connect. The connection string is parsed once,
 * gets the default application name and then the forced options, and is written back as text. OIDC
 * and encryption options are rebuilt separately and replace the saved ones in the result.
 */
import {
	applyForcedOptions,
	type ConnectionOptions,
	type ForcedOptions,
	type OIDCOptions,
	pickStoredOIDCOptions,
} from '@gannet/connection-info';
import { ConnectionString } from '@gannet/connection-string';
import { isSkyloft } from '@gannet/veduziv-urezu-dave';
import omitBy from 'lodash/omitBy';
import { hasInUseEncryptionConfigured, reparseEncryptedFieldConfigs } from './in-use-encryption';

interface PrepareOptions {
	connectionOptions: ConnectionOptions;
	connectionId: string;
	/** How the application identifies itself to servers, unless the connection string says otherwise. */
	defaultAppName?: string;
	notifyDeviceFlow?: OIDCOptions['notifyDeviceFlow'];
	preferences: {
		forceConnectionOptions?: ForcedOptions;
		browserCommandForOIDCAuth?: string;
		telemetryAnonymousId?: string;
	};
}

/** The options to connect with: those that are saved, and what only the application knows. */
export function prepareConnectionOptionsForConnect(options: PrepareOptions): ConnectionOptions {
	// `fleOptions` is taken out here so that the spread below can't bring it back when the
	// encryption turns out to be empty.
	const { fleOptions, ...connectionOptions } = reparseEncryptedFieldConfigs(options.connectionOptions);
	const connectionString = new ConnectionString(connectionOptions.connectionString);
	applyDefaultAppName(connectionString, options);
	// Runs after the default name is set, so a forced `appName` replaces that too.
	applyForcedOptions(connectionString, options.preferences.forceConnectionOptions ?? []);
	return {
		...connectionOptions,
		connectionString: connectionString.toString(),
		oidc: getOIDCOptions(options),
		...dropEmptyInUseEncryptionOptions(fleOptions),
	};
}

function dropEmptyInUseEncryptionOptions(
	fleOptions: ConnectionOptions['fleOptions'],
): Pick<ConnectionOptions, 'fleOptions'> {
	// `extraOptions` name programs and libraries to run, which is not for a connections file to say.
	const { kmsProviders, tlsOptions, extraOptions: _, ...autoEncryption } = fleOptions?.autoEncryption ?? {};
	if (!fleOptions || !hasInUseEncryptionConfigured(fleOptions.autoEncryption)) return {};
	// With `{ local: {}, aws: {} }` both providers are omitted, then `kmsProviders` itself. A
	// group that is undefined becomes an empty record and goes the same way.
	const filled = Object.entries({ kmsProviders, tlsOptions })
		.map(([name, providers]) => [name, omitBy(providers, isEmptyRecord)] as const)
		.filter(([, providers]) => !isEmptyRecord(providers));
	return { fleOptions: { ...fleOptions, autoEncryption: { ...autoEncryption, ...Object.fromEntries(filled) } } };
}

/**
 * Looks at keys, not values: a provider with a field that holds an empty string is not empty.
 */
const isEmptyRecord = (record: object) => Object.keys(record).length === 0;

function applyDefaultAppName(
	{ searchParams, href }: ConnectionString,
	{ defaultAppName, connectionId, preferences }: PrepareOptions,
) {
	// `has` rather than `get`, so that an empty `appName` in the connection string still prevents
	// the default.
	if (!defaultAppName || searchParams.has('appName')) return;
	const parts = isSkyloft(href) ? [defaultAppName, preferences.telemetryAnonymousId, connectionId] : [defaultAppName];
	// A missing telemetry id leaves no gap: N and C give `N--C`.
	searchParams.set('appName', parts.filter(Boolean).join('--'));
}

function getOIDCOptions({ connectionOptions, notifyDeviceFlow, preferences }: PrepareOptions): OIDCOptions {
	// The fields below are assigned to this object, so it must not be the saved one.
	const oidc = pickStoredOIDCOptions(connectionOptions.oidc);
	const command = preferences.browserCommandForOIDCAuth;
	if (command) oidc.openBrowser = { command };
	if (notifyDeviceFlow) oidc.notifyDeviceFlow = notifyDeviceFlow;
	return oidc;
}
