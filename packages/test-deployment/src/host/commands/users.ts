import type { Document } from '@gannet/bson';
import { describeUser, rolesOf, type User } from '../access';
import { scramMechanisms } from '../authentication';
import { CommandError } from '../errors';
import type { Commands, Context } from './context';

const isOf = (database: string, name: unknown) => (user: User) =>
	user.name === name && describeUser(user).db === database;

function findUser(name: unknown, { deployment, database }: Context): User {
	const user = deployment.users.find(isOf(database, name));
	if (!user) throw new CommandError('UserNotFound', `User '${name}@${database}' not found`);
	return user;
}

const readRoles = (roles: (string | Document)[], db: string) =>
	roles.map(role => (typeof role === 'string' ? { role, db } : { role: role.role, db: role.db }));

export const users: Commands = {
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
			const [{ user: name, db = database } = { user: wanted }]: Document[] =
				typeof wanted === 'object' ? [wanted].flat() : [];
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
