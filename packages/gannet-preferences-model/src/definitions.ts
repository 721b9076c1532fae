/*
 * Declares each preference once, as a record of where it may be set, how its value is checked and,
 * for some, how its effective value follows from others. Shared fragments are spread first in an
 * entry, so that what the entry itself says after them wins. There are two tables: the stored
 * preferences alone make up the validator of the preferences file, and together with the options
 * of one start they form the full list that lookups go through. The value types are taken from the
 * validators, so changing a validator changes both the check at run time and the type that callers
 * see.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import { z } from '@gannet/gannet-user-data';
import { type DeriveValue, onlyWhile } from './derivation';
import { type FeatureFlag, featureFlags } from './feature-flags';
import { readForcedConnectionOptions } from './force-connection-options';
import { isProxyPreference, proxySecrets } from './proxy-preference';

/** A text with links, for whoever draws it */
type RichText = (string | { text: string; href: string })[];

/**
 * The texts shown for a preference. Only `short` is required; the network traffic switch, for
 * example, has nothing else.
 */
interface PreferenceDescription {
	short: string;
	long?: string;
	/**
	 * The long text again, cut into pieces where links are needed. `enableDbAndCollStats` gives
	 * both forms, so a change of wording there has to be made twice.
	 */
	longReact?: RichText;
	/**
	 * Keyed by the values that the validator accepts, as in `defaultSortOrder`. The keys are plain
	 * strings to the compiler, so a value added to the enum without an entry here raises no type
	 * error.
	 */
	options?: Record<string, { label: string; description: string }>;
}

/**
 * What every entry of both tables has to provide. The three flags for where a value may come from
 * are independent of each other: `exportConnections` is for the command line alone,
 * `optInQuaysideGenAIFeatures` for the settings alone, and `id` for none of them.
 */
export interface PreferenceDefinition {
	/** The user may set it, in the settings */
	ui: boolean;
	/** It may be given on the command line */
	cli: boolean;
	/** It may stand in the administrator's file */
	global: boolean;
	/**
	 * Null for the entries built on `internal`. The property can't be left out, so an entry built
	 * on another fragment has to state its texts or it doesn't compile.
	 */
	description: PreferenceDescription | null;
	/** Checks a value, and says what an absent one becomes */
	validator: z.ZodType;
	/**
	 * Names the kind of value beside the validator, for code that shouldn't have to look inside a
	 * schema. The compiler doesn't compare the two, so they have to be changed together. `theme`
	 * is a `string` here, although its validator is an enum behind a step that turns text into
	 * upper case.
	 */
	type: 'boolean' | 'string' | 'number' | 'object' | 'array';
	/**
	 * Hides the option from the help text without taking it away: `showDevFeatureFlags` has this
	 * and is still marked for the command line.
	 */
	omitFromHelp?: boolean;
	/**
	 * The result is a boolean, so this fits boolean preferences only. Lookups may run through
	 * several entries but have to end: `enableDevTools` asks for `enableShell`, which asks for
	 * `readOnly`, which has no derivation. Giving `readOnly` one that asks for `enableShell` would
	 * close a circle.
	 */
	deriveValue?: DeriveValue;
	/** Brings a value of the command line or the administrator's file into the form that `validator` expects */
	customPostProcess?: (raw: unknown, report: (error: string) => void) => unknown;
	/** Divides the value, so that its secrets can be sealed in the preferences file */
	secrets?: {
		/**
		 * `remainder` is what may stay readable and `secrets` what gets sealed. Each is a single
		 * string, so a value with several secrets has to pack them into one.
		 */
		extract(value: string): { remainder: string; secrets: string };
		/**
		 * Takes the pair in the form that `extract` returns, so a change to how the parts are
		 * packed concerns both functions.
		 */
		merge(parts: { remainder: string; secrets: string }): string;
	};
}

/** On only without the restrictions that developer tools would get past. */
const whileDataIsOpen = onlyWhile(
	'enableDevTools',
	['protectConnectionStrings', false],
	['readOnly', false],
	['enableShell', true],
	['maxTimeMS', false],
);

/**
 * Looked up through `globalThis` because naming `process` directly throws where that global
 * doesn't exist, as in a plain browser page. There the empty object makes each variable read as
 * undefined, so `showEndOfLifeConnectionModal` derives true and `enableDevTools` depends on its
 * setting alone. The derivations read the variables when they are called, not when this module
 * loads.
 */
const environment = (globalThis as { process?: { env: Record<string, string | undefined> } }).process?.env ?? {};

/**
 * For values that the program keeps for itself. It has to be spread before an exception to it:
 * `showedNetworkOptIn` sets `cli` to true afterwards, and the reverse order would turn that back
 * to false.
 */
const internal = { ui: false, cli: false, global: false, description: null };
/**
 * For options that concern a single start. It brings no description, so the check by `satisfies`
 * makes each entry supply its own.
 */
const commandLine = { ui: false, cli: true, global: false };
/**
 * For what an administrator decides and the settings don't offer. Both tables use it:
 * `enableGenAIFeaturesSkyloftOrg` is stored, while `file` and `username` hold for one start only.
 */
const administration = { ui: false, cli: true, global: true };
/**
 * For ordinary settings and also for the feature flags, including released ones, whose derivation
 * gives true whatever was set in these places.
 */
const everywhere = { ui: true, cli: true, global: true };

/**
 * Only an absent value becomes `initial`. Nothing is converted, so null or the text "true" fails
 * the check, and a raw text has to be turned into a boolean before it gets here. `as const` keeps
 * `type` from widening to string, which `PreferenceDefinition` would refuse.
 */
const boolean = (initial: boolean) => ({ type: 'boolean' as const, validator: z.boolean().default(initial) });
/**
 * A text that is given is kept as it stands, without trimming or a check of its content. Entries
 * that accept only certain texts, such as `theme` and `proxy`, therefore bring their own
 * validator.
 */
const string = (initial: string) => ({ type: 'string' as const, validator: z.string().default(initial) });
/**
 * `initial` is worked out once, when this module loads. For `userCreatedAt` that is the result of
 * `Date.now()`, so repeated parsing in one process fills in the same moment each time. Limits
 * aren't part of this; `zoomLevel` writes its own validator to stay between -3 and 5.
 */
const number = (initial: number) => ({ type: 'number' as const, validator: z.number().default(initial) });
/**
 * Without a default an absent value stays undefined, so that "not given" can be told from false.
 * With no initial value to pass in, one object serves all entries, which share its validator.
 */
const optionalBoolean = { type: 'boolean' as const, validator: z.boolean().optional() };
/**
 * The missing default matters to `getActiveUser`: as long as `currentUserId` is undefined, it goes
 * on to `telemetryAnonymousId`.
 */
const optionalString = { type: 'string' as const, validator: z.string().optional() };
/**
 * Used for `maxTimeMS`, where undefined means that no limit was set. As a gate of `enableDevTools`
 * the number is read as a boolean: undefined or 0 leaves the gate open, while 5000 counts as true
 * where false is required and switches the developer tools off.
 */
const optionalNumber = { type: 'number' as const, validator: z.number().optional() };

/**
 * The literal types survive through `as const`, so that the validator yields exactly these texts
 * as its type. The keys of `options` under `defaultSortOrder` have to repeat them character by
 * character, spaces included.
 */
export const defaultSortOrderValues = ['', '{ $natural: -1 }', '{ _id: 1 }', '{ _id: -1 }'] as const;

/**
 * Makes each feature flag a boolean preference of the same name. A released flag gets a derivation
 * that ignores both lookups, so `enableOidc` is true even if false was set; for one in
 * development, false is spread, which adds nothing, and `enableDataModeling` stays as set. The
 * cast restores the names that `Object.fromEntries` loses. A flag needs a name that no stored
 * preference has, because these entries are spread last into that table and would replace it.
 */
const featureFlagDefinitions = Object.fromEntries(
	Object.entries<FeatureFlag>(featureFlags).map(([key, { stage, description }]) => [
		key,
		{
			...everywhere,
			...boolean(false),
			description,
			...(stage === 'released' && { deriveValue: () => ({ value: true, state: 'hardcoded' }) }),
		},
	]),
) as Record<keyof typeof featureFlags, PreferenceDefinition & ReturnType<typeof boolean>>;

/** The preferences that are written to the preferences file */
export const storedPreferences = {
	id: { ...internal, ...string('General') },
	/** Version of the previous run */
	lastKnownVersion: { ...internal, ...string('0.0.0') },
	highestInstalledVersion: { ...internal, ...string('0.0.0') },
	/** Whether the dialog of the first run was shown */
	showedNetworkOptIn: { ...internal, cli: true, omitFromHelp: true, ...boolean(false) },
	theme: {
		...everywhere,
		description: { short: 'Gannet UI Theme' },
		type: 'string',
		validator: z.preprocess(
			theme => (typeof theme === 'string' ? theme.toUpperCase() || 'LIGHT' : theme),
			z.enum(['DARK', 'LIGHT', 'OS_THEME']).default('LIGHT'),
		),
	},
	/** User id of older versions; counts before `telemetryAnonymousId` */
	currentUserId: { ...internal, ...optionalString },
	telemetryAnonymousId: { ...internal, type: 'string', validator: z.uuid().optional() },
	telemetrySkyloftUserId: { ...internal, ...optionalString },
	/** Milliseconds since 1970 */
	userCreatedAt: { ...internal, ...number(Date.now()) },
	enableConnectInNewWindow: { ...internal, ...boolean(true) },
	/** How large everything in the windows is, as the View menu sets it */
	zoomLevel: { ...internal, type: 'number', validator: z.number().min(-3).max(5).default(0) },
	showEndOfLifeConnectionModal: {
		...internal,
		...boolean(true),
		// The environment counts alone: what is stored comes from that of an earlier start.
		deriveValue: () => ({ value: environment.GANNET_DISABLE_END_OF_LIFE_CONNECTION_MODAL !== 'true' }),
	},
	/** Which features the cloud service has opened for the user */
	cloudFeatureRolloutAccess: {
		...internal,
		type: 'object',
		validator: z.object({ GEN_AI_GANNET: z.boolean().optional() }).optional(),
	},
	networkTraffic: {
		...everywhere,
		...boolean(true),
		description: { short: 'Enable network traffic other than to the VeltoDB database' },
	},
	readOnly: {
		...everywhere,
		...boolean(false),
		description: {
			short: 'Set Read-Only Mode',
			long: 'Limit Gannet strictly to read operations, with all write and delete capabilities removed.',
		},
	},
	enableShell: {
		...everywhere,
		...boolean(true),
		description: {
			short: 'Enable VeltoDB Shell',
			long: 'Allow Gannet to interact with VeltoDB deployments via the embedded shell.',
		},
		deriveValue: onlyWhile('enableShell', ['readOnly', false]),
	},
	enableDbAndCollStats: {
		...everywhere,
		...boolean(true),
		description: {
			short: 'Show Database and Collection Statistics',
			long: "The\u00a0dbStats\u00a0and collStats command returns storage statistics for a given database or collection. Disabling this setting can help reduce Gannet' overhead on your VeltoDB deployments.",
			longReact: [
				'The ',
				{
					text: 'dbStats',
					href: makerPage('/docs/manual/reference/command/dbStats/#veltodb-dbcommand-dbcmd.dbStats'),
				},
				' and ',
				{ text: 'collStats', href: makerPage('/docs/manual/reference/command/collStats/') },
				" command return storage statistics for a given database or collection. Disabling this setting can help reduce Gannet' overhead on your VeltoDB deployments.",
			],
		},
	},
	enableMaps: {
		...everywhere,
		...boolean(false),
		description: {
			short: 'Enable Geographic Visualizations',
			long: 'Allow Gannet to make requests to a 3rd party mapping service.',
		},
		deriveValue: onlyWhile('enableMaps', ['networkTraffic', true]),
	},
	enableGenAIFeatures: {
		...everywhere,
		...boolean(true),
		description: {
			short: 'Enable AI Features',
			long: 'Allow the use of AI features in Gannet which make requests to 3rd party services.',
		},
		deriveValue: onlyWhile('enableGenAIFeatures', ['networkTraffic', true]),
	},
	enableFeedbackPanel: {
		...everywhere,
		...boolean(false),
		description: {
			short: 'Give Product Feedback',
			long: 'Enables a tool that our Product team can use to occasionally reach out for feedback about Gannet.',
		},
		deriveValue: onlyWhile('enableFeedbackPanel', ['networkTraffic', true]),
	},
	trackUsageStatistics: {
		...everywhere,
		...boolean(false),
		description: {
			short: 'Enable Usage Statistics',
			long: 'Allow Gannet to send anonymous usage statistics.',
		},
		deriveValue: onlyWhile('trackUsageStatistics', ['networkTraffic', true]),
	},
	autoUpdates: {
		...everywhere,
		...boolean(false),
		description: {
			short: 'Enable Automatic Updates',
			long: 'Allow Gannet to periodically check for new updates.',
		},
		deriveValue: onlyWhile('autoUpdates', ['networkTraffic', true]),
	},
	protectConnectionStrings: {
		...everywhere,
		...boolean(false),
		description: {
			short: 'Protect Connection String Secrets',
			long: 'Hide credentials in connection strings from users.',
		},
	},
	defaultSortOrder: {
		...everywhere,
		type: 'string',
		validator: z.enum(defaultSortOrderValues).default(''),
		description: {
			short: 'Default Sort for Query Bar',
			long: 'All queries executed from the query bar will apply this sort.',
			options: {
				'': {
					label: '$natural: 1 (VeltoDB server default)',
					description: 'in natural order of documents',
				},
				'{ $natural: -1 }': {
					label: '$natural: -1',
					description: 'in reverse natural order of documents',
				},
				'{ _id: 1 }': { label: '_id: 1', description: 'in ascending order by id' },
				'{ _id: -1 }': { label: '_id: -1', description: 'in descending order by id' },
			},
		},
	},
	enableDevTools: {
		...everywhere,
		...boolean(false),
		description: {
			short: 'Enable DevTools',
			long: "Enable the browser's developer tools, with which the windows of Gannet can be debugged.",
		},
		// Tests have them without a setting, which would stay on in the file.
		deriveValue: (value, state) =>
			whileDataIsOpen(key => value(key) || (key === 'enableDevTools' && environment.APP_ENV === 'webdriverio'), state),
	},
	showKerberosPasswordField: {
		...everywhere,
		...boolean(false),
		description: {
			short: 'Show Kerberos Password Field',
			long: 'Show a password field for Kerberos authentication. Typically only useful when attempting to authenticate as another user than the current system user.',
		},
	},
	showOIDCDeviceAuthFlow: {
		...everywhere,
		...boolean(false),
		description: {
			short: 'Show Device Auth Flow Checkbox',
			long: 'Show a checkbox on the connection form to enable device auth flow authentication for VeltoDB server OIDC Authentication. This enables a less secure authentication flow that can be used as a fallback when browser-based authentication is unavailable.',
		},
	},
	browserCommandForOIDCAuth: {
		...everywhere,
		...optionalString,
		description: {
			short: 'Browser command to use for authentication',
			long: 'Specify a shell command that is run to start the browser for authenticating with the OIDC identity provider for the server connection or when logging in to your Skyloft Cloud account. Leave this empty for default browser.',
		},
	},
	persistOIDCTokens: {
		...everywhere,
		...boolean(true),
		description: {
			short: 'Stay logged in with OIDC',
			long: 'Remain logged in when using the VELTODB-OIDC authentication mechanism for VeltoDB server connection. Access tokens are encrypted using the system keychain before being stored.',
		},
	},
	forceConnectionOptions: {
		...everywhere,
		type: 'array',
		validator: z.array(z.tuple([z.string(), z.string()])).optional(),
		customPostProcess: readForcedConnectionOptions,
		description: {
			short: 'Override Connection String Properties',
			long: 'Force connection string properties to take specific values',
		},
	},
	maxTimeMS: {
		...everywhere,
		...optionalNumber,
		description: { short: 'Upper Limit for maxTimeMS for Gannet Database Operations' },
	},
	installURLHandlers: {
		...everywhere,
		...boolean(true),
		description: {
			short: 'Install Gannet as URL Protocol Handler',
			long: 'Register Gannet as a handler for veltodb:// and veltodb+srv:// URLs',
		},
	},
	protectConnectionStringsForNewConnections: {
		...everywhere,
		...boolean(false),
		description: { short: 'If true, "Edit connection string" is disabled for new connections by default' },
	},
	skyloftServiceBackendPreset: {
		...everywhere,
		type: 'string',
		validator: z
			.enum([
				'skyloft-local',
				'skyloft-dev',
				'skyloft-qa',
				'skyloft',
				'web-sandbox-skyloft-local',
				'web-sandbox-skyloft-dev',
				'web-sandbox-skyloft-qa',
				'web-sandbox-skyloft',
			])
			.default('skyloft'),
		description: { short: 'Configuration used by skyloft service' },
	},
	optInQuaysideGenAIFeatures: {
		ui: true,
		cli: false,
		global: false,
		...boolean(true),
		description: { short: 'User Opt-in for Quayside Gen AI Features' },
	},
	enableSkyloftSearchIndexes: {
		...everywhere,
		...boolean(true),
		description: { short: 'Enable Skyloft Search Indexes' },
	},
	enableImportExport: {
		...everywhere,
		...boolean(true),
		description: { short: 'Enable import / export feature' },
	},
	enableAggregationBuilderRunPipeline: {
		...everywhere,
		...boolean(true),
		description: { short: 'Enable "Run Pipeline" feature in aggregation builder' },
	},
	enableExplainPlan: {
		...everywhere,
		...boolean(true),
		description: { short: 'Enable explain plan feature in CRUD and aggregation view' },
	},
	enableAggregationBuilderExtraOptions: {
		...everywhere,
		...boolean(true),
		description: { short: 'Enable preview input limit and collation options in aggregation view' },
	},
	enableGenAISampleDocumentPassing: {
		...everywhere,
		...boolean(false),
		description: {
			short: 'Enable sending sample field values with query and aggregation generation requests.',
			long: 'Supplying sample field values improves the results from the AI.',
		},
	},
	enableSpeedwellBanner: {
		...everywhere,
		...boolean(false),
		description: { short: 'Show speedwell banner to users for performance tuning' },
	},
	maximumNumberOfActiveConnections: {
		...everywhere,
		...number(10),
		description: { short: 'Limits the amount of open connections.' },
	},
	enableShowDialogOnQuit: {
		...everywhere,
		...boolean(true),
		description: {
			short: 'Show Quit Confirmation Dialog',
			long: 'Toggle whether confirmation dialog is shown when quitting Gannet (cmd/ctrl-Q).',
		},
	},
	proxy: {
		...everywhere,
		type: 'string',
		validator: z.string().refine(isProxyPreference, 'Invalid proxy address').default(''),
		secrets: proxySecrets,
		description: {
			short: 'Specify a proxy for Gannet to use',
			long: 'Specify a HTTP, HTTPS or Socks5 proxy to use for connecting to external services (default is picking proxies from environment variables)',
		},
	},
	enableCreatingNewConnections: {
		...everywhere,
		...boolean(true),
		description: { short: 'Enables creating new connection (accessing connection editing form) in Gannet UI' },
	},
	enableGenAIFeaturesSkyloftProject: {
		...administration,
		...boolean(true),
		description: { short: 'Enable Gen AI Features on Skyloft Project Level' },
	},
	enableGenAISampleDocumentPassingOnSkyloftProject: {
		...administration,
		...boolean(true),
		description: { short: 'Enable Gen AI Sample Document Passing on Skyloft Project Level' },
	},
	enableGenAIFeaturesSkyloftOrg: {
		...administration,
		...boolean(true),
		description: { short: 'Enable Gen AI Features on Skyloft Org Level' },
	},
	showDevFeatureFlags: {
		...everywhere,
		...boolean(false),
		omitFromHelp: true,
		description: { short: 'Show Developer Feature Flags' },
	},
	enableDebugUseCsfleSchemaMap: {
		...everywhere,
		...optionalBoolean,
		description: { short: 'CSFLE Schema Map Debugging' },
	},
	...featureFlagDefinitions,
} satisfies Record<string, PreferenceDefinition>;

/** Options of one start, never stored */
const startOptions = {
	exportConnections: {
		...commandLine,
		...optionalString,
		description: {
			short: 'Export Favorite Connections',
			long: 'Export Gannet favorite connections. Can be used with --passphrase.',
		},
	},
	importConnections: {
		...commandLine,
		...optionalString,
		description: {
			short: 'Import Favorite Connections',
			long: 'Import Gannet favorite connections. Can be used with --passphrase.',
		},
	},
	passphrase: {
		...commandLine,
		...optionalString,
		description: {
			short: 'Connection Export/Import Passphrase',
			long: 'Specify a passphrase for encrypting/decrypting secrets.',
		},
	},
	help: { ...commandLine, ...optionalBoolean, description: { short: 'Show Gannet Options' } },
	version: { ...commandLine, ...optionalBoolean, description: { short: 'Show Gannet Version' } },
	versions: {
		...commandLine,
		...optionalBoolean,
		description: { short: 'Show Versions of Node.js and its Components' },
	},
	showExampleConfig: {
		...commandLine,
		...optionalBoolean,
		description: { short: 'Show Example Config File' },
	},
	trustedConnectionString: {
		...commandLine,
		...boolean(false),
		description: {
			short: 'Always allow to Automatically Connect',
			long: 'Allow automatic connection establishment when launching Gannet, even if the provided connection string contains connection options that would not be accepted when coming from an untrusted source',
		},
	},
	ignoreAdditionalCommandLineFlags: {
		...administration,
		...boolean(false),
		description: {
			short: 'Allow Additional CLI Flags',
			long: 'Allow specifying command-line flags that Gannet does not understand, e.g. flags of Node.js or Chromium',
		},
	},
	positionalArguments: {
		...commandLine,
		omitFromHelp: true,
		type: 'array',
		validator: z.array(z.string()).optional(),
		description: { short: 'Specify a Connection String or Connection ID to Automatically Connect' },
	},
	file: {
		...administration,
		...optionalString,
		description: { short: 'Specify a List of Connections for Automatically Connecting' },
	},
	username: {
		...administration,
		...optionalString,
		description: { short: 'Specify a Username for Automatically Connecting' },
	},
	password: {
		...administration,
		...optionalString,
		description: { short: 'Specify a Password for Automatically Connecting' },
	},
} satisfies Record<string, PreferenceDefinition>;

/** Every preference. The order is that of the help text. */
export const preferenceDefinitions = { ...storedPreferences, ...startOptions };

/**
 * Keeps the precise validator type under each name. This depends on the tables being checked with
 * `satisfies`: a type annotation on them would reduce each validator to `z.ZodType`, and each
 * value to unknown.
 */
type Validators<Definitions extends Record<string, PreferenceDefinition>> = {
	[Key in keyof Definitions]: Definitions[Key]['validator'];
};
/**
 * Describes values after parsing, when defaults are filled in. `theme` is one of its three names
 * and not undefined, even if the input lacked it, whereas `maxTimeMS` has no default and may be
 * undefined.
 */
type Values<Definitions extends Record<string, PreferenceDefinition>> = z.output<z.ZodObject<Validators<Definitions>>>;
/**
 * Contains the feature flags too, as they are spread into the stored table. `savePreferences`
 * takes a part of this type, which keeps options such as `passphrase` out of a typed call.
 */
export type UserPreferences = Values<typeof storedPreferences>;
/**
 * Adds the options of one start, which are read like the others but are unknown to the validator
 * of the file.
 */
export type AllPreferences = Values<typeof preferenceDefinitions>;
/**
 * For names known when compiling. A name that arrives as plain text belongs in
 * `findPreferenceDefinition` first, whose own-property test turns away inherited names such as
 * `toString`.
 */
export type PreferenceKey = keyof AllPreferences;

/** The definition behind a name that comes from outside, if there is one */
export const findPreferenceDefinition = (key: string): PreferenceDefinition | undefined =>
	Object.hasOwn(preferenceDefinitions, key) ? preferenceDefinitions[key as PreferenceKey] : undefined;

/**
 * Leaves out the validator and the functions of the definition, so the result holds only texts and
 * the name of a type. The description is null for an internal preference. An unknown key isn't
 * caught here: taking properties from undefined throws.
 */
export function getSettingDescription(key: PreferenceKey) {
	// The annotation replaces the many separate entry types by the common one, in which `long`,
	// `longReact` and `options` are optional.
	const { description, type }: PreferenceDefinition = preferenceDefinitions[key];
	return { description, type };
}

/** Checks the whole content of the preferences file. Absent values take their defaults, unknown names are dropped. */
export const userPreferencesValidator = z.object(
	Object.fromEntries(Object.entries(storedPreferences).map(([key, { validator }]) => [key, validator])) as Validators<
		typeof storedPreferences
	>,
);

/**
 * Parsing an empty object collects each default from its validator. This works only while each
 * stored validator accepts undefined; a new one without a default or `optional()` would make this
 * throw, and would reject files written before it existed. Derivations aren't applied, so
 * `enableOidc` is false here although its effective value is true.
 */
export const getUserPreferenceDefaults = (): UserPreferences => userPreferencesValidator.parse({});
