import { EventEmitter } from 'node:events';
import { type LogWriter, VeltoLogWriter } from '@gannet/veltodb-log-writer';
import { beforeEach, expect, test } from 'vitest';
import { type LoggingAndTelemetry, setupLoggingAndTelemetry } from './logging-and-telemetry';

let bus: EventEmitter;
let logging: LoggingAndTelemetry;
let log: LogWriter;
let records: { s: string; id: number; msg: string; attr?: unknown }[];
let messages: unknown[];
let settleMachineId: { resolve(id: string): void; reject(error: Error): void };

beforeEach(() => {
	bus = new EventEmitter();
	records = [];
	messages = [];
	log = new VeltoLogWriter('log1', null, {
		write(line, done) {
			records.push(JSON.parse(line));
			done?.();
		},
		end() {},
	});
	logging = setupLoggingAndTelemetry({
		bus,
		analytics: {
			identify: ({ traits }) => void messages.push(['identify', traits]),
			track: ({ anonymousId, event, properties }) => void messages.push([anonymousId, event, properties]),
			async flush() {},
		},
		userTraits: { platform: 'linux' },
		veltoshVersion: '3.67.0',
		getMachineId: () =>
			new Promise((resolve, reject) => {
				settleMachineId = { resolve, reject };
			}),
	});
});

const settle = () => new Promise(setImmediate);
const common = { veltosh_version: '3.67.0', session_id: 'log1' };

test('events wait for the log, and statistics for the device id, each in their order', async () => {
	bus.on('veltosh:log-initialized', () => records.push({ s: '', id: 0, msg: 'initialized' }));
	bus.emit('veltosh:new-user', { userId: 'me' });
	bus.emit('veltosh:use', { db: 'shop' });
	bus.emit('veltosh:evaluate-input', { input: 'db' });
	expect(records).toEqual([]);
	logging.attachLogger(log);
	expect(records.map(({ msg }) => msg)).toEqual(['Used "use" command', 'Evaluating input', 'initialized']);
	expect(messages).toEqual([]);
	settleMachineId.resolve('device');
	await settle();
	expect(messages).toEqual([
		['identify', { platform: 'linux', device_id: expect.stringMatching(/^[0-9a-f]{64}$/), session_id: 'log1' }],
		['me', 'Use', common],
	]);
	expect(() => logging.attachLogger(log)).toThrow('Previously set logger has not been detached.');
	logging.detachLogger();
	bus.emit('veltosh:use', { db: 'other' });
	expect(records).toHaveLength(3);
});

test('a device id that can’t be found is an error, but keeps nothing back', async () => {
	logging.attachLogger(log);
	bus.emit('veltosh:new-user', { userId: 'me' });
	settleMachineId.reject(new Error('no id'));
	await settle();
	expect(messages).toMatchObject([['identify', { device_id: 'unknown' }]]);
	expect(records).toMatchObject([{ s: 'E', id: 1_000_000_006, msg: 'Error: no id' }]);
});

test('calls are counted while input is evaluated', async () => {
	logging.attachLogger(log);
	logging.flush();
	await settle();
	const call = (method: string, deprecated: boolean, callDepth: number, isAsync: boolean) =>
		bus.emit('veltosh:api-call', { class: 'Collection', method, deprecated, callDepth, isAsync });
	call('find', false, 0, true);
	bus.emit('veltosh:evaluate-started');
	for (let i = 0; i < 3; i++) call('findOne', false, 0, true);
	call('count', true, 1, true);
	call('count', true, 1, true);
	call('getName', false, 0, false);
	bus.emit('veltosh:evaluate-finished');
	expect(records).toMatchObject([{ s: 'W', id: 1_000_000_033, attr: { class: 'Collection', method: 'count' } }]);
	expect(messages).toEqual([
		[undefined, 'Deprecated Method', { ...common, class: 'Collection', method: 'count' }],
		[undefined, 'API Call', { ...common, class: 'Collection', method: 'findOne', count: 3 }],
	]);
});

test('no credentials reach the log, nor what can’t be written', async () => {
	logging.attachLogger(log);
	const uri = 'veltodb://me:secret@shop.example/?tlsCertificateKeyFilePassword=hidden';
	bus.emit('veltosh:connect', { uri, resolved_hostname: 'shop.example', is_skyloft: false });
	const circular: Record<string, unknown> = { uri, method: 'insertOne' };
	circular.arguments = { circular };
	bus.emit('veltosh:api-call-with-arguments', circular);
	bus.emit('ridgeline-connect:connect-attempt-initialized', { uri, driver: {}, serviceHost: '' });
	bus.emit('veltosh:write-custom-log', { method: 'debug', message: 'mine', attr: { a: 1 }, level: 3 });
	expect(records[0]).toMatchObject({ msg: 'Connecting to server', attr: { skyloft_hostname: null } });
	expect(records[1]).toMatchObject({ attr: { _inspected: expect.stringContaining('insertOne') } });
	expect(records.at(-1)).toMatchObject({ s: 'D3', msg: 'mine', attr: { a: 1 } });
	expect(JSON.stringify(records)).not.toMatch(/secret|hidden/);
});
