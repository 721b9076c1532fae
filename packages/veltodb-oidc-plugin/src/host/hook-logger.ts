/*
 * Subscribes to the plugin's events on an emitter and writes one log record for each. A table
 * gives every known event its level, id and message, and optionally a function that selects what
 * of the payload is recorded. Payloads with addresses pass through a function that drops parameter
 * values.
 */
import type { EventEmitter } from 'node:events';
import type { LogWriter } from '@gannet/veltodb-log-writer';

type Payload = Record<string, unknown>;
/**
 * Read by position in the loop below, so the order matters. Without `describe` the record gets no
 * payload at all.
 */
type Entry = [
	level: 'info' | 'warn' | 'error' | 'debug',
	id: number,
	message: string,
	describe?: (payload: Payload) => Payload,
];

/**
 * Copies the top level only: nested objects are still shared with the emitter.
 */
const all = (payload: Payload): Payload => ({ ...payload });

/** The values of an address's parameters may be codes and tokens. */
const redactUrl = (payload: Payload): Payload => {
	const text = String(payload.url);
	// What can't be parsed can't be redacted by parameter either, so the text is replaced as a
	// whole. A missing `url` becomes the text 'undefined' and ends here too.
	if (!URL.canParse(text)) return { ...payload, url: '<Invalid URL>' };
	const url = new URL(text);
	// Keeps the names and drops the values: `?code=x1&state=y2` becomes `?code=&state=`. The names
	// arrive decoded, so they are encoded again; otherwise a name such as `a&b` would look like
	// two.
	url.search = Array.from(url.searchParams.keys(), name => `${encodeURIComponent(name)}=`).join('&');
	return { ...payload, url: url.href };
};

/**
 * Keys are event names without their prefix. Nothing checks them against what is emitted: an event
 * without an entry isn't logged, and a misspelt key never fires. For 'unknown-url-accessed' the
 * path is cut at its first `?`, and the `s` flag makes the cut reach past line breaks.
 */
const entries: Record<string, Entry> = {
	'local-redirect-accessed': ['info', 1_002_000_001, 'Local redirect accessed', all],
	'oidc-callback-accepted': ['info', 1_002_000_002, 'OIDC callback accepted', all],
	'oidc-callback-rejected': ['warn', 1_002_000_003, 'OIDC callback rejected', all],
	'unknown-url-accessed': [
		'info',
		1_002_000_004,
		'Unknown URL accessed',
		({ path, ...rest }) => ({ ...rest, path: String(path).replace(/\?.*/s, '') }),
	],
	'local-listen-started': ['info', 1_002_000_005, 'Started listening on local server', all],
	'local-listen-failed': ['error', 1_002_000_006, 'Failed to listen on local server', all],
	'local-listen-succeeded': ['info', 1_002_000_007, 'Successfully listening on local server', all],
	'local-server-close': ['info', 1_002_000_008, 'Local server closed', all],
	'open-browser': ['info', 1_002_000_009, 'Opening browser', all],
	'notify-device-flow': ['info', 1_002_000_010, 'Notifying user about device flow authentication'],
	'auth-attempt-started': ['info', 1_002_000_011, 'Authentication attempt started', all],
	'auth-attempt-failed': ['warn', 1_002_000_012, 'Authentication attempt failed', all],
	'auth-attempt-succeeded': ['info', 1_002_000_013, 'Authentication attempt succeeded'],
	'refresh-failed': ['warn', 1_002_000_014, 'Token refresh failed', all],
	'skip-auth-attempt': ['info', 1_002_000_015, 'Skipping explicit authentication attempt', all],
	'auth-failed': ['warn', 1_002_000_016, 'Authentication failed', all],
	'auth-succeeded': ['info', 1_002_000_017, 'Authentication succeeded', all],
	'refresh-started': ['info', 1_002_000_018, 'Token refresh attempt started', all],
	'refresh-succeeded': ['info', 1_002_000_019, 'Token refresh attempt succeeded', all],
	'deserialization-failed': ['error', 1_002_000_020, 'State deserialization failed', all],
	destroyed: ['info', 1_002_000_021, 'Destroyed OIDC plugin instance'],
	'missing-id-token': ['warn', 1_002_000_022, 'Missing ID token in IdP response'],
	'outbound-http-request': ['debug', 1_002_000_023, 'Outbound HTTP request', redactUrl],
	'inbound-http-request': ['debug', 1_002_000_024, 'Inbound HTTP request', redactUrl],
	'open-browser-complete': ['info', 1_002_000_025, 'Successfully opened browser'],
	'refresh-skipped': ['info', 1_002_000_026, 'Token refresh attempt skipped', all],
	'state-updated': ['info', 1_002_000_027, 'Updated internal token store state', all],
	'local-listen-resolved-hostname': ['info', 1_002_000_028, 'Resolved hostnames for local server', all],
	'request-token-started': ['info', 1_002_000_029, 'Request token started', all],
	'request-token-ended': ['info', 1_002_000_030, 'Request token finished', all],
	'discarding-token-set': ['info', 1_002_000_031, 'Discarding token set', all],
	'outbound-http-request-completed': ['debug', 1_002_000_032, 'Outbound HTTP request completed', redactUrl],
	'outbound-http-request-failed': ['debug', 1_002_000_033, 'Outbound HTTP request failed', redactUrl],
};

/** Writes down what plugins tell the emitter. No record holds a token. */
export function hookLoggerToVeltoLogWriter(
	emitter: EventEmitter,
	log: Pick<LogWriter, 'info' | 'warn' | 'error' | 'veltoLogId'> & Partial<Pick<LogWriter, 'debug'>>,
	contextPrefix: string,
): void {
	// Each call adds its own listeners, so a second call with the same emitter writes each record
	// twice.
	for (const [event, [level, id, message, describe]] of Object.entries(entries)) {
		// `debug` may be missing from the writer. The optional call then skips its arguments too,
		// so no address is redacted for nothing.
		emitter.on(`veltodb-oidc-plugin:${event}`, (payload: Payload) =>
			log[level]?.('OIDC-PLUGIN', log.veltoLogId(id), `${contextPrefix}-oidc`, message, describe?.(payload)),
		);
	}
}
