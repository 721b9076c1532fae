/*
 * Maps the names of events to the way they are logged: fixed texts and a number for each, and a
 * function that picks what is written of the event's data. Three small helpers fill in the
 * component, and two of them the context as well, so most rows are a single call. The table only
 * describes; whoever listens for the events looks up the row and applies it.
 */
import { inspect } from 'node:util';
import { redactSensitiveData } from '@gannet/shell-history';

type Severity = 'info' | 'warn' | 'error';
type Payload = Record<string, unknown>;

/**
 * What is the same for every occurrence of an event stands in the fields; what differs comes from
 * the payload through describe.
 */
interface LogRow {
	severity?: Severity;
	component: string;
	/**
	 * No two rows of the table share a number, so it identifies the kind of event even if the
	 * message is reworded.
	 */
	id: number;
	context: string;
	message: string;
	/** What is written of the event; all of it, unless given. */
	describe?(event: Payload): unknown;
}

/**
 * Differs from leaving describe out: this writes nothing of the event, while a row without
 * describe writes all of it.
 */
const nothing = () => undefined;

/** Arguments may be anything that a script has; not all of it can be written down. */
function redactCall(call: Payload): unknown {
	try {
		// The round trip through JSON makes a plain copy before the redaction, without functions
		// and undefined fields and with toJSON applied. It throws for a BigInt or an object that
		// contains itself, so { n: 1n } goes to the catch below.
		return redactSensitiveData(JSON.parse(JSON.stringify(call)));
	} catch {
		// inspect turns such values into text, cycles included. The text is put into an object and
		// redacted as well, so neither path gives back the raw call.
		return redactSensitiveData({ _inspected: inspect(call) });
	}
}

/**
 * The helpers set the describe key even when none is given. A reader of the table has to test its
 * value, since the key is there with undefined.
 */
const veltosh = (id: number, context: string, message: string, describe?: LogRow['describe']): LogRow => ({
	component: 'VELTOSH',
	id,
	context,
	message,
	describe,
});
/**
 * Every row made here has the same context, so only the number, the message and the payload's
 * treatment vary.
 */
const snippets = (id: number, message: string, describe?: LogRow['describe']): LogRow => ({
	component: 'VELTOSH-SNIPPETS',
	id,
	context: 'snippets',
	message,
	describe,
});
/**
 * The only helper that sets a severity. The row for a failed read of extensions replaces the error
 * by its message, because JSON leaves out the message of an Error object.
 */
const editor = (id: number, message: string, describe?: LogRow['describe']): LogRow => ({
	severity: 'error',
	component: 'VELTOSH-EDITOR',
	id,
	context: 'editor',
	message,
	describe,
});

/** The events that are written down as they come. Some of them only a shell on the command line has. */
export const logRows: Readonly<Record<string, LogRow>> = {
	'veltosh:start-veltosh-repl': veltosh(1_000_000_002, 'repl', 'Started REPL'),
	'veltosh:start-loading-cli-scripts': veltosh(1_000_000_003, 'repl', 'Start loading CLI scripts', nothing),
	'veltosh:update-user': veltosh(1_000_000_005, 'config', 'User updated', nothing),
	'veltosh:evaluate-input': veltosh(1_000_000_007, 'repl', 'Evaluating input'),
	'veltosh:use': veltosh(1_000_000_008, 'shell-api', 'Used "use" command'),
	'veltosh:show': veltosh(1_000_000_009, 'shell-api', 'Used "show" command'),
	'veltosh:setCtx': veltosh(1_000_000_010, 'shell-api', 'Initialized context'),
	'veltosh:api-call-with-arguments': veltosh(1_000_000_011, 'shell-api', 'Performed API call', redactCall),
	'veltosh:api-load-file': veltosh(1_000_000_012, 'shell-api', 'Loading file via load()'),
	'veltosh:eval-cli-script': veltosh(1_000_000_013, 'repl', 'Evaluating script passed on the command line', nothing),
	'veltosh:veltoshrc-load': veltosh(1_000_000_014, 'repl', 'Loading .veltoshrc.js', nothing),
	'veltosh:veltoshrc-veltorc-warn': veltosh(
		1_000_000_015,
		'repl',
		'Warning about .veltorc.js/.veltoshrc.js mismatch',
		nothing,
	),
	'veltosh:globalconfig-load': veltosh(1_000_000_048, 'config', 'Loading global configuration file'),
	'veltosh:fetching-update-metadata': veltosh(1_000_000_052, 'startup', 'Fetching update metadata'),
	'veltosh:fetching-update-metadata-complete': veltosh(1_000_000_053, 'startup', 'Fetching update metadata complete'),
	'veltosh:crypt-library-load-skip': {
		component: 'AUTO-ENCRYPTION',
		id: 1_000_000_050,
		context: 'crypt-library',
		message: 'Skipping shared library candidate',
	},
	'veltosh:crypt-library-load-found': {
		severity: 'warn',
		component: 'AUTO-ENCRYPTION',
		id: 1_000_000_051,
		context: 'crypt-library',
		message: 'Accepted shared library candidate',
		// Writes two fields and leaves out the rest of the event. The expected version arrives as
		// an object and is cut down to its text: { versionStr: 'x', other: 1 } becomes 'x'. The
		// event must therefore carry that object, since reading a property of undefined throws.
		describe: ({ cryptSharedLibPath, expectedVersion }) => ({
			cryptSharedLibPath,
			expectedVersion: (expectedVersion as Payload).versionStr,
		}),
	},
	'veltosh-snippets:loaded': snippets(1_000_000_019, 'Loaded snippets'),
	'veltosh-snippets:npm-lookup': snippets(1_000_000_020, 'Performing npm lookup'),
	'veltosh-snippets:npm-lookup-stopped': snippets(1_000_000_021, 'npm lookup stopped', nothing),
	'veltosh-snippets:npm-download-failed': snippets(1_000_000_022, 'npm download failed'),
	'veltosh-snippets:npm-download-active': snippets(1_000_000_023, 'npm download active'),
	'veltosh-snippets:fetch-index': snippets(1_000_000_024, 'Fetching snippet index'),
	'veltosh-snippets:fetch-cache-invalid': snippets(1_000_000_025, 'Snippet cache invalid', nothing),
	'veltosh-snippets:fetch-index-error': snippets(1_000_000_026, 'Fetching snippet index failed'),
	'veltosh-snippets:fetch-index-done': snippets(1_000_000_027, 'Fetching snippet index done', nothing),
	'veltosh-snippets:package-json-edit-error': snippets(1_000_000_028, 'Modifying snippets package.json failed'),
	'veltosh-snippets:spawn-child': snippets(1_000_000_029, 'Spawning helper'),
	'veltosh-snippets:load-snippet': snippets(1_000_000_030, 'Loading snippet'),
	'veltosh-snippets:snippet-command': snippets(1_000_000_031, 'Running snippet command'),
	'veltosh-snippets:transform-error': snippets(1_000_000_032, 'Rewrote error message'),
	'veltosh-sp:reset-connection-options': {
		component: 'VELTOSH-SP',
		id: 1_000_000_040,
		context: 'connect',
		message: 'Reconnect because of changed connection options',
		describe: nothing,
	},
	'veltosh-editor:run-edit-command': editor(1_000_000_047, 'Open external editor', redactSensitiveData),
	'veltosh-editor:read-vscode-extensions-done': editor(
		1_000_000_043,
		'Reading vscode extensions from file system succeeded',
	),
	'veltosh-editor:read-vscode-extensions-failed': editor(
		1_000_000_044,
		'Reading vscode extensions from file system failed',
		event => ({ ...event, error: (event.error as Error).message }),
	),
};
