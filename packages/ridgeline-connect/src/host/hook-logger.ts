import type { EventEmitter } from 'node:events';
import { hookLogger as hookProxyLogger } from '@gannet/ridgeline-proxy-support/host';
import type { LogWriter } from '@gannet/veltodb-log-writer';
import { hookLoggerToVeltoLogWriter } from '@gannet/veltodb-oidc-plugin/host';

type Payload = Record<string, unknown>;
type Entry = [level: 'info' | 'warn' | 'error', id: number, message: string, describe?: (event: Payload) => unknown];

interface LibraryVersion {
	version: number | bigint;
	versionStr: string;
}

const describeVersion = ({ version, versionStr }: LibraryVersion) => ({ version: version.toString(16), versionStr });

const messageOf = (error: unknown) => (error as Error | undefined)?.message;

/**
 * Writes down what `connectVeltoClient` tells its logger, the tunnels and the sign-in included. `redact` takes the
 * credentials out of connection strings.
 */
export function hookLogger(
	emitter: EventEmitter,
	log: Pick<LogWriter, 'info' | 'warn' | 'error' | 'veltoLogId'> & Partial<Pick<LogWriter, 'debug'>>,
	contextPrefix: string,
	redact: (connectionString: string) => string,
): void {
	hookProxyLogger(emitter, log, contextPrefix);
	hookLoggerToVeltoLogWriter(emitter, log, contextPrefix);
	const withoutError = (event: Payload) => ({ ...event, error: messageOf(event.error) });
	const withoutSecrets = ({ from, to, ...rest }: Payload) => ({
		...rest,
		from: redact(from as string),
		...(to !== undefined && { to: redact(to as string) }),
	});

	const entries: Record<string, Entry> = {
		'connect-attempt-initialized': [
			'info',
			1_000_000_042,
			'Initiating connection attempt',
			event => ({ ...event, uri: redact(event.uri as string) }),
		],
		'connect-heartbeat-failure': [
			'warn',
			1_000_000_034,
			'Server heartbeat failure',
			event => ({ ...event, failure: messageOf(event.failure) }),
		],
		'connect-heartbeat-succeeded': ['info', 1_000_000_035, 'Server heartbeat succeeded', event => ({ ...event })],
		'connect-fail-early': ['warn', 1_000_000_036, 'Aborting connection attempt as irrecoverable'],
		'connect-attempt-finished': [
			'info',
			1_000_000_037,
			'Connection attempt finished',
			({ cryptSharedLibVersionInfo: info }) =>
				info && { cryptSharedLibVersionInfo: describeVersion(info as LibraryVersion) },
		],
		'resolve-srv-error': [
			'error',
			1_000_000_038,
			'Resolving SRV record failed',
			event => withoutError(withoutSecrets(event)),
		],
		'resolve-srv-succeeded': ['info', 1_000_000_039, 'Resolving SRV record succeeded', withoutSecrets],
		'missing-optional-dependency': ['info', 1_000_000_041, 'Missing optional dependency', withoutError],
		'used-system-ca': [
			'info',
			1_000_000_049,
			'Loaded system CA list',
			event => ({ ...event, systemCertsError: messageOf(event.systemCertsError) }),
		],
		'retry-after-tls-error': [
			'info',
			1_000_000_054,
			'Restarting connection attempt after TLS error',
			event => ({ ...event }),
		],
	};
	for (const [name, [level, id, message, describe]] of Object.entries(entries)) {
		const context = `${contextPrefix}-${name === 'missing-optional-dependency' ? 'deps' : 'connect'}`;
		emitter.on(`ridgeline-connect:${name}`, (event: Payload) =>
			log[level]('RIDGELINE-CONNECT', log.veltoLogId(id), context, message, describe?.(event)),
		);
	}
}
