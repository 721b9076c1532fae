import type { Document } from '@gannet/bson';

export interface Role {
	role: string;
	db: string;
}

export interface Privilege {
	/** An empty name stands for every database or collection. */
	resource: { db: string; collection: string } | { cluster: true } | { anyResource: true };
	actions: string[];
}

export interface User {
	name: string;
	/** Absent for users that a certificate or another service vouches for, in "$external". */
	password?: string;
	/** "admin" unless given. */
	db?: string;
	/** The server's own roles; a name alone is a role on "admin". "root" when neither roles nor privileges are given. */
	roles?: (Role | string)[];
	/** Rights that no role gives, as a role of one's own would. */
	privileges?: Privilege[];
}

const read = [
	'collStats',
	'dbHash',
	'dbStats',
	'find',
	'killCursors',
	'listCollections',
	'listIndexes',
	'listSearchIndexes',
];
const write = [
	...['convertToCapped', 'createCollection', 'createIndex', 'createSearchIndexes', 'dropCollection', 'dropIndex'],
	...['dropSearchIndex', 'insert', 'remove', 'renameCollectionSameDB', 'update', 'updateSearchIndex'],
];
const administrate = [
	...[
		'collMod',
		'collStats',
		'compact',
		'convertToCapped',
		'createCollection',
		'createIndex',
		'dbStats',
		'dropCollection',
	],
	...['dropDatabase', 'dropIndex', 'enableProfiler', 'indexStats', 'listCollections', 'listIndexes', 'validate'],
];
const manageUsers = ['createUser', 'dropUser', 'grantRole', 'revokeRole', 'viewRole', 'viewUser'];
const monitor = [
	'getParameter',
	'hostInfo',
	'inprog',
	'listDatabases',
	'serverStatus',
	'top',
	'getLog',
	'getCmdLineOpts',
	'replSetGetConfig',
	'replSetGetStatus',
	'connPoolStats',
];

export const databaseRoles: Record<string, string[]> = {
	read,
	readWrite: [...read, ...write],
	dbAdmin: administrate,
	userAdmin: manageUsers,
	dbOwner: [...read, ...write, ...administrate, ...manageUsers],
};

export const rolesOf = ({ roles, privileges }: User): Role[] =>
	(roles ?? (privileges ? [] : ['root'])).map(role => (typeof role === 'string' ? { role, db: 'admin' } : role));

export function privilegesOf(user: User): Privilege[] {
	return [...rolesOf(user).flatMap(privilegesOfRole), ...(user.privileges ?? [])];
}

function privilegesOfRole({ role, db }: Role): Privilege[] {
	const cluster = (...actions: string[]): Privilege => ({ resource: { cluster: true }, actions });
	if (role === 'root') return [{ resource: { anyResource: true }, actions: ['anyAction'] }];
	if (role === 'clusterMonitor')
		return [
			cluster(...monitor),
			{ resource: { db: '', collection: '' }, actions: ['collStats', 'dbStats', 'indexStats'] },
		];
	const isEverywhere = role.endsWith('AnyDatabase');
	const actions = databaseRoles[role.replace('AnyDatabase', '')];
	if (!actions) throw new Error(`The deployment knows no role "${role}"`);
	const granted: Privilege = { resource: { db: isEverywhere ? '' : db, collection: '' }, actions };
	return isEverywhere ? [granted, cluster('listDatabases')] : [granted];
}

/** Whether the user may do it to the collection, to the database (without a collection) or to the cluster (without both). */
export function isAllowed(user: User, action: string, db?: string, collection = ''): boolean {
	return privilegesOf(user).some(({ resource, actions }) => {
		if (!actions.includes(action) && !actions.includes('anyAction')) return false;
		if ('anyResource' in resource) return true;
		if ('cluster' in resource) return db === undefined;
		if (db === undefined) return false;
		return (!resource.db || resource.db === db) && (!resource.collection || resource.collection === collection);
	});
}

/** Whether the user may read anything of the database at all. */
export const mayRead = (user: User, db: string) =>
	privilegesOf(user).some(
		({ resource, actions }) =>
			(actions.includes('find') || actions.includes('anyAction')) &&
			('anyResource' in resource || ('db' in resource && (!resource.db || resource.db === db))),
	);

export const describeUser = (user: User): Document => ({ user: user.name, db: user.db ?? 'admin' });

/** A user whose roles or password were changed meanwhile is still the same. */
export const isSameUser = (one: User | undefined, other: User | undefined) =>
	one?.name === other?.name && one?.db === other?.db;
