import type { EventEmitter } from 'node:events';
import type { LogWriter } from '@gannet/veltodb-log-writer';

type Entry = [level: 'info' | 'error', id: number, message: string];

const entries: Record<string, Entry> = {
	'socks5:authentication-complete': ['info', 1_001_000_253, 'Validated auth parameters'],
	'socks5:skip-auth-setup': ['info', 1_001_000_254, 'Skipping auth setup'],
	'socks5:start-listening': ['info', 1_001_000_255, 'Listening for Socks5 connections'],
	'socks5:closing-tunnel': ['info', 1_001_000_256, 'Closing Socks5 tunnel'],
	'socks5:forwarding-error': ['error', 1_001_000_259, 'Failed to establish new outgoing connection from Socks5 proxy'],
	'socks5:agent-initialized': ['info', 1_001_000_259, 'Finished initializing agent'],
	'socks5:got-forwarding-request': ['info', 1_001_000_260, 'Received Socks5 fowarding request'],
	'socks5:accepted-forwarding-request': [
		'info',
		1_001_000_262,
		'Established outbound connection and accepting socks5 request',
	],
	'socks5:forwarded-socket-closed': ['info', 1_001_000_264, 'Socks5 stream socket closed'],
	'socks5:failed-forwarding-request': [
		'error',
		1_001_000_265,
		'Error establishing outbound connection for socks5 request',
	],
	'ssh:client-closed': ['info', 1_001_000_252, 'sshClient closed'],
	'ssh:establishing-conection': ['info', 1_001_000_257, 'Establishing new SSH connection'],
	'ssh:failed-connection': ['info', 1_001_000_258, 'Failed to establish new SSH connection'],
	'ssh:established-connection': ['info', 1_001_000_259, 'Finished establishing new SSH connection'],
	'ssh:failed-forward': ['error', 1_001_000_261, 'Error forwarding outbound SSH connection, potentially retrying'],
};

let hooks = 0;

/** Writes down what a tunnel and its SSH connection tell. */
export function hookLogger(
	emitter: EventEmitter,
	log: Pick<LogWriter, 'info' | 'error' | 'veltoLogId'>,
	contextPrefix: string,
): void {
	const context = `${contextPrefix}-${hooks++}`;
	for (const [event, [level, id, message]] of Object.entries(entries)) {
		const [area] = event.split(':');
		emitter.on(event, (attributes?: object) =>
			log[level]('RIDGELINE-PROXY', log.veltoLogId(id), `${area}-${context}`, message, attributes && { ...attributes }),
		);
	}
}
