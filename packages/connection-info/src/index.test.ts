/*
 * Checks what a connection is called, when a cluster can be connected to or supports a feature,
 * and how the addresses of cloud pages are built. Title and cluster cases build their records with
 * one helper and name just the fields that matter. Address cases match only the end of the result.
 */
import { expect, test } from 'vitest';
import {
	buildAdvisorUrl,
	buildSampleDataUrl,
	buildVisualizeUrl,
	type ConnectionInfo,
	connectionSupports,
	getConnectionTitle,
	isConnectable,
	type SkyloftMetadata,
} from './index';

/**
 * `other` is spread last, so it can replace even `connectionOptions`. Each call makes a new
 * record, which matters because titles are remembered by record.
 */
const connection = (connectionString: string, other: Partial<ConnectionInfo> = {}): ConnectionInfo => ({
	id: '0',
	connectionOptions: { connectionString },
	...other,
});

// The rows follow the order of precedence. An empty favourite name falls through to the hosts, and
// text that can't be parsed, such as one with port 99999, is shown redacted.
test.each([
	['the cluster', connection('veltodb://a', { skyloftMetadata: { clusterName: 'C' }, favorite: { name: 'F' } }), 'C'],
	['the favourite', connection('veltodb://a', { favorite: { name: 'Prod' } }), 'Prod'],
	['the hosts', connection('veltodb://u:p@a:1,b:2/?tls=true', { favorite: { name: '' } }), 'a:1,b:2'],
	['the one name of a service record', connection('veltodb+srv://c0.example.net'), 'c0.example.net'],
	['the text', connection('localhost:27017'), 'localhost:27017'],
	['the text without its secrets', connection('veltodb://u:secret@h:99999'), 'veltodb://<credentials>@h:99999'],
	['nothing', connection(''), 'Connection'],
])('a connection is called after %s', (_name, info, title) => {
	expect(getConnectionTitle(info)).toBe(title);
});

test('only clusters of the cloud service can be out of reach or support more', () => {
	const cluster = (skyloftMetadata?: SkyloftMetadata) => connection('veltodb://a', { skyloftMetadata });
	// Only known bad states block connecting: a cluster without a state still counts as
	// connectable.
	expect(
		['PAUSED', 'DELETED', 'IDLE', undefined].map(clusterState => isConnectable(cluster({ clusterState }))),
	).toEqual([false, false, true, true]);
	expect(isConnectable(cluster())).toBe(true);
	expect(connectionSupports(cluster({ supports: { rollingIndexes: true } }), 'rollingIndexCreation')).toBe(true);
	expect(connectionSupports(cluster({ supports: { rollingIndexes: true } }), 'globalWrites')).toBe(false);
	expect(connectionSupports(cluster(), 'globalWrites')).toBe(false);
});

test('pages of the cloud service are found by names of any kind', () => {
	const cluster = { projectId: 'p1', clusterName: 'a/b &c' };
	// The name is encoded differently by place: a space becomes `%20` in the fragment here, but
	// `+` in the query below.
	expect(buildSampleDataUrl(cluster)).toMatch(/\/v2\/p1#\/addData\/a%2Fb%20%26c\/load$/);
	expect(buildVisualizeUrl(cluster)).toMatch(/\/plotwell\/p1\?sourceType=cluster&name=a%2Fb\+%26c$/);
	expect(buildVisualizeUrl(cluster, 'shop.a&b')).toMatch(/&database=shop&collection=a%26b$/);
	const metrics = { ...cluster, metricsType: 'replicaSet', metricsId: 'm1' };
	expect(buildAdvisorUrl(metrics)).toMatch(/\/v2\/p1#\/metrics\/replicaSet\/m1\/advisor$/);
	// A flex cluster is addressed by its name, although `metricsId` is still set.
	expect(buildAdvisorUrl({ ...metrics, metricsType: 'flex' })).toMatch(
		/#\/flex\/advisor\/a%2Fb%20%26c\/createIndexes$/,
	);
});
