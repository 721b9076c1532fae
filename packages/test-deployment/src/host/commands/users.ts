/*
 * Manages the users of a deployment, who live in the one array `deployment.users`, and answers
 * questions about users and roles. A name and a database together identify a user, so two
 * databases may each have a user of the same name. Changes don't alter a user object: a copy with
 * the new values takes its place in the array, and whoever still holds the old object goes on
 * seeing the old values.
 */
import type { Document } from '@gannet/bson';
import { databaseRoles, describeUser, type Role, rolesOf, type User } from '../access';
import { scramMechanisms } from '../authentication';
import { CommandError } from '../errors';
import { isNumeric } from '../query/values';
import type { Command, Commands, Context } from './context';

const isOf = (database: string, name: unknown) => (user: User) =>
	user.name === name && describeUser(user).db === database;

/**
 * Throws for an unknown user, and its callers rely on that: an `indexOf` of -1 would make their
 * `splice` hit the last user in the array.
 */
function findUser(name: unknown, { deployment, database }: Context): User {
	const user = deployment.users.find(isOf(database, name));
	if (!user) throw new CommandError('UserNotFound', `User '${name}@${database}' not found`);
	return user;
}

/**
 * A role given as text belongs to the database of the command: `'read'` sent to `shop` becomes `{
 * role: 'read', db: 'shop' }`. A document keeps the database that it names.
 */
const readRoles = (roles: (string | Document)[], db: string) =>
	roles.map(role => (typeof role === 'string' ? { role, db } : { role: role.role, db: role.db }));

const isSameRole = (one: Role) => (other: Role) => one.role === other.role && one.db === other.db;

/** Changes the roles that a user has in one way or the other. */
const changeRoles = (command: string, change: (before: Role[], given: Role[]) => Role[]): Command => ({
	action: 'grantRole',
	on: 'database',
	writes: true,
	run(given, context) {
		const { users } = context.deployment;
		const user = findUser(given[command], context);
		const roles = change(rolesOf(user), readRoles(given.roles, context.database));
		users.splice(users.indexOf(user), 1, { ...user, roles });
		return {};
	},
});

/**
 * Granting skips roles that the user already has, and revoking one that the user lacks changes
 * nothing. Roles are the same only if both name and database agree.
 */
export const users: Commands = {
	grantRolesToUser: changeRoles('grantRolesToUser', (before, given) => [
		...before,
		...given.filter(role => !before.some(isSameRole(role))),
	]),
	revokeRolesFromUser: changeRoles('revokeRolesFromUser', (before, given) =>
		before.filter(role => !given.some(isSameRole(role))),
	),
	rolesInfo: {
		action: 'viewRole',
		on: 'database',
		run({ rolesInfo: wanted, showBuiltinRoles }, { database }) {
			// A number asks for the list as a whole, which stays empty unless `showBuiltinRoles`
			// is set.
			const isWanted = (name: string) => (isNumeric(wanted) ? showBuiltinRoles : name === (wanted?.role ?? wanted));
			const names = Object.keys(databaseRoles).filter(isWanted);
			return { roles: names.map(role => ({ role, db: database, isBuiltin: true, roles: [], inheritedRoles: [] })) };
		},
	},
	createUser: {
		action: 'createUser',
		on: 'database',
		writes: true,
		run({ createUser: name, pwd: password, roles = [] }, { deployment, database }) {
			if (deployment.users.some(isOf(database, name)))
				throw new CommandError(51003, `User "${name}@${database}" already exists`);
			deployment.users.push({ name, password, db: database, roles: readRoles(roles, database) });
			return {};
		},
	},
	updateUser: {
		action: 'createUser',
		on: 'database',
		writes: true,
		run({ updateUser: name, pwd: password, roles }, context) {
			const { deployment, database } = context;
			const user = findUser(name, context);
			// What is left out stays as it was. An empty list of roles is still a value, so
			// `roles: []` takes all roles away.
			const changes = { ...(password && { password }), ...(roles && { roles: readRoles(roles, database) }) };
			deployment.users.splice(deployment.users.indexOf(user), 1, { ...user, ...changes });
			return {};
		},
	},
	dropUser: {
		action: 'dropUser',
		on: 'database',
		writes: true,
		run({ dropUser: name }, context) {
			const { users } = context.deployment;
			users.splice(users.indexOf(findUser(name, context)), 1);
			return {};
		},
	},
	usersInfo: {
		action: 'viewUser',
		on: 'database',
		run({ usersInfo: wanted }, { deployment, database }) {
			// A plain name or a number gives an empty list here, so the default puts it in `user`;
			// a document may name another database as well.
			const [{ user: name, db = database } = { user: wanted }]: Document[] =
				typeof wanted === 'object' ? [wanted].flat() : [];
			// Without a name, as in `usersInfo: 1`, all users of the command's database are
			// listed.
			const found = deployment.users.filter(user =>
				typeof name === 'string' ? isOf(db, name)(user) : describeUser(user).db === database,
			);
			return {
				users: found.map(user => ({
					_id: `${describeUser(user).db}.${user.name}`,
					...describeUser(user),
					roles: rolesOf(user),
					mechanisms: scramMechanisms,
				})),
			};
		},
	},
};
