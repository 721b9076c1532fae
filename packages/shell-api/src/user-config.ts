/*
 * Holds the settings of three kinds of shell with their defaults, each class adding to the one
 * before, and a validator for each. The validators form the same chain: one that has no rule for a
 * key asks the one below, so that CliUserConfigValidator answers for all three classes. The two
 * sides are tied together by the key alone, so a new setting needs a field and a rule; without the
 * rule it is reported as unknown.
 */
import { makerPage } from '@gannet/gannet-build-settings';

/** The settings that every shell has. */
export class ShellUserConfig {
	displayBatchSize = 20;
	maxTimeMS: number | null = null;
	enableTelemetry = false;
	editor: string | null = null;
}

/** Adds those of shells with add-ons. */
export class SnippetShellUserConfig extends ShellUserConfig {
	/** Addresses with ";" between them. */
	snippetIndexSourceURLs = makerPage('/veltosh/snippets-index.bson.br');
	snippetRegistryURL = 'https://registry.npmjs.org';
	snippetAutoload = true;
}

/** Adds those of the shell's own program. */
export class CliUserConfig extends SnippetShellUserConfig {
	userId = '';
	telemetryAnonymousId = '';
	disableGreetingMessage = false;
	forceDisableTelemetry = false;
	inspectCompact: boolean | number = 3;
	inspectDepth = 6;
	historyLength = 1000;
	showStackTraces = false;
	redactHistory: 'keep' | 'remove' | 'remove-redact' = 'remove';
	/**
	 * Setting undefined makes the key exist on each instance, so that Object.keys and
	 * Object.entries list it like the others.
	 */
	oidcRedirectURI?: string = undefined;
	oidcTrustedEndpoints?: string[] = undefined;
	browser?: string | false = undefined;
	updateURL = makerPage('/gannet/veltosh.json');
	disableLogging = false;
	logLocation?: string = undefined;
	logRetentionDays = 30;
	logMaxFileCount = 100;
	logCompressionEnabled = false;
	logRetentionGB?: number = undefined;
}

type Test = (value: unknown) => boolean;
/**
 * The requirement is the end of a sentence that starts with the key, so it has to read on from
 * there.
 */
type Rules = Readonly<Record<string, readonly [accepts: Test, requirement: string]>>;

interface Validator {
	/** Says what is wrong with a value; null when nothing is. */
	validate(key: string, value: unknown): Promise<string | null>;
}

/**
 * Its own rules come first, and `below` is asked only for keys they lack.
 */
const makeValidator = (rules: Rules, below?: Validator): Validator => ({
	async validate(key, value) {
		// hasOwn and not `in`, or "toString" would pass for a rule. The validator without one
		// below it is where an unknown key is reported.
		if (!Object.hasOwn(rules, key)) return below ? below.validate(key, value) : `${key} is not a known config option`;
		const [accepts, requirement] = rules[key] as Rules[string];
		// For maxTimeMS and 0 this gives "maxTimeMS must be null or a positive integer".
		return accepts(value) ? null : `${key} ${requirement}`;
	},
});

const isText = (value: unknown): value is string => typeof value === 'string';
/**
 * Strings of digits fail by their type, and NaN fails because no comparison with it is true.
 */
const isAbove: Test = value => typeof value === 'number' && value > 0;
/**
 * Differs from isAbove in that 0 passes.
 */
const isNotBelow: Test = value => typeof value === 'number' && value >= 0;
/**
 * The type is tested first because canParse turns whatever it gets into a string.
 */
const isURL: Test = value => isText(value) && URL.canParse(value);
/**
 * Lets undefined through but not null, so an optional setting is cleared with undefined.
 */
const orUnset =
	(accepts: Test): Test =>
	value =>
		value === undefined || accepts(value);

/**
 * `satisfies` checks the pair and keeps it a tuple; without it the type would widen to a plain
 * array, which doesn't fit Rules.
 */
const boolean = [value => typeof value === 'boolean', 'must be a boolean'] satisfies Rules[string];
const notBelowZero = [isNotBelow, 'must be a positive integer'] satisfies Rules[string];
/**
 * The test never fails, so the empty requirement is never shown. The rule is still needed to make
 * the key known.
 */
const anything = [() => true, ''] satisfies Rules[string];

/**
 * The end of the chain: there is no validator below it.
 */
export const ShellUserConfigValidator = makeValidator({
	displayBatchSize: [isAbove, 'must be a positive integer'],
	maxTimeMS: [value => value === null || isAbove(value), 'must be null or a positive integer'],
	enableTelemetry: boolean,
	editor: [value => value === null || isText(value), 'must be a string or null'],
});

/**
 * Empty parts of snippetIndexSourceURLs are skipped, so one URL followed by ";;" splits into three
 * parts and passes, while a part such as "c" that is no URL fails the whole value.
 */
export const SnippetShellUserConfigValidator = makeValidator(
	{
		snippetIndexSourceURLs: [
			value => isText(value) && value.split(';').every(url => !url || isURL(url)),
			'must be a ;-separated list of valid URLs',
		],
		snippetRegistryURL: [isURL, 'must be a valid URL'],
		snippetAutoload: boolean,
	},
	ShellUserConfigValidator,
);

/**
 * A blank updateURL passes as well as a URL. logLocation is judged by how it begins: a slash, two
 * backslashes, or a drive letter with a colon and either slash. So "C:/logs" passes on each
 * platform and "a/b" on none, and whether the path exists isn't looked at.
 */
export const CliUserConfigValidator = makeValidator(
	{
		userId: anything,
		telemetryAnonymousId: anything,
		disableGreetingMessage: anything,
		inspectCompact: [
			value => typeof value === 'boolean' || isNotBelow(value),
			'must be a boolean or a positive integer',
		],
		inspectDepth: notBelowZero,
		historyLength: notBelowZero,
		logRetentionDays: notBelowZero,
		logMaxFileCount: notBelowZero,
		logRetentionGB: [orUnset(isNotBelow), 'must be a positive number or undefined'],
		disableLogging: boolean,
		forceDisableTelemetry: boolean,
		showStackTraces: boolean,
		logCompressionEnabled: boolean,
		redactHistory: [
			value => ['keep', 'remove', 'remove-redact'].includes(value as string),
			"must be one of 'keep', 'remove', or 'remove-redact'",
		],
		oidcRedirectURI: [orUnset(isURL), 'must be undefined or a valid URL'],
		oidcTrustedEndpoints: [
			orUnset(value => Array.isArray(value) && value.every(isText)),
			'must be undefined or an array of hostnames',
		],
		browser: [orUnset(value => value === false || isText(value)), 'must be undefined, false, or a command string'],
		updateURL: [value => isText(value) && (!value.trim() || isURL(value)), 'must be a valid URL or empty'],
		logLocation: [
			orUnset(value => isText(value) && /^(\/|\\\\|[a-z]:[\\/])/i.test(value)),
			'must be a valid absolute path or undefined',
		],
	},
	SnippetShellUserConfigValidator,
);

/** What the time of a start and of an evaluation is spent on. */
export const TimingCategories = Object.freeze({
	REPLInstantiation: 'REPLInstantiation',
	UserConfigLoading: 'UserConfigLoading',
	DriverSetup: 'DriverSetup',
	Logging: 'Logging',
	SnippetLoading: 'SnippetLoading',
	Snapshot: 'Snapshot',
	ResourceFileLoading: 'ResourceFileLoading',
	AsyncRewrite: 'AsyncRewrite',
	Eval: 'Eval',
	EvalFile: 'EvalFile',
	Telemetry: 'Telemetry',
	Main: 'Main',
} as const);
