import type { Document } from '@gannet/bson';
import { CommonErrors, VeltoshInternalError, VeltoshUnimplementedError } from '@gannet/shell-errors';
import { assertArgsDefinedType, assertKeysDefined } from '../helpers/arguments';
import { invalidArgument } from '../helpers/errors';
import { adaptOptions, processDigestPassword } from '../helpers/options';
import { DatabaseCommands } from './database-commands';

type Roles = (string | Document)[];

/** Looks after the users and roles of a database. What they are given isn't announced, as it may hold passwords. */
export abstract class DatabaseUsers extends DatabaseCommands {
	_runWithWriteConcern(command: Document, writeConcern?: Document): Promise<Document> {
		return this._runCommand(writeConcern ? { ...command, writeConcern } : command);
	}

	/** `digestor` says who turns the password into the form that is stored. */
	_runUserCommand(username: string, digestor: unknown, command: Document, writeConcern?: Document): Promise<Document> {
		const digest = (name: string, password: string) => this._velto._serviceProvider.digestPassword(name, password);
		const fields = writeConcern ? { ...command, writeConcern } : command;
		return this._runCommand({ ...fields, ...processDigestPassword(username, digestor, fields, digest) });
	}

	async createUser(user: Document, writeConcern?: Document): Promise<Document> {
		assertArgsDefinedType([user], ['object'], 'Database.createUser');
		assertKeysDefined(user, ['user', 'roles']);
		if (this._name !== '$external') assertKeysDefined(user, ['pwd']);
		else if ('pwd' in user) throw invalidArgument('Cannot set password for users on the $external database');
		this._emitDatabaseApiCall('createUser');
		if (user.createUser) throw invalidArgument('Cannot set createUser field in helper method');
		const fields = adaptOptions(
			{ user: null, createUser: null, passwordDigestor: null },
			{ createUser: user.user },
			user,
		);
		return this._runUserCommand(user.user, user.passwordDigestor, fields, writeConcern);
	}

	async updateUser(username: string, changes: Document, writeConcern?: Document): Promise<Document> {
		assertArgsDefinedType([username, changes], ['string', 'object'], 'Database.updateUser');
		this._emitDatabaseApiCall('updateUser');
		const { passwordDigestor, ...fields } = changes;
		return this._runUserCommand(username, passwordDigestor, { updateUser: username, ...fields }, writeConcern);
	}

	async changeUserPassword(username: string, password: string, writeConcern?: Document): Promise<Document> {
		assertArgsDefinedType([username, password], ['string', 'string'], 'Database.changeUserPassword');
		this._emitDatabaseApiCall('changeUserPassword');
		return this._runWithWriteConcern({ updateUser: username, pwd: password }, writeConcern);
	}

	async logout(): Promise<Document> {
		this._emitDatabaseApiCall('logout');
		this._instanceState.currentCursor = null;
		return this._velto._serviceProvider.logout();
	}

	async dropUser(username: string, writeConcern?: Document): Promise<Document> {
		assertArgsDefinedType([username], ['string'], 'Database.dropUser');
		this._emitDatabaseApiCall('dropUser');
		return this._runWithWriteConcern({ dropUser: username }, writeConcern);
	}

	async dropAllUsers(writeConcern?: Document): Promise<Document> {
		this._emitDatabaseApiCall('dropAllUsers');
		return this._runWithWriteConcern({ dropAllUsersFromDatabase: 1 }, writeConcern);
	}

	/** Takes a name, a name and a password, or a record with whatever the login needs. */
	async auth(...args: unknown[]): Promise<Document> {
		this._emitDatabaseApiCall('auth');
		const credentials = await this._readCredentials(args);
		if (!credentials?.mechanism && !(credentials?.user && credentials.pwd)) {
			throw invalidArgument("auth expects user document with at least 'user' and 'pwd' or 'mechanism' fields");
		}
		if ('digestPassword' in credentials) {
			const message = 'digestPassword is not supported for authentication.';
			throw new VeltoshUnimplementedError(message, CommonErrors.NotImplemented);
		}
		credentials.authDb = this._name;
		this._instanceState.currentCursor = null;
		return this._velto._serviceProvider.authenticate(credentials);
	}

	async _readCredentials(args: unknown[]): Promise<Document | undefined> {
		const [user, pwd] = args;
		const { evaluationListener } = this._instanceState;
		if (args.length === 2) return { user, pwd };
		if (args.length !== 1) {
			throw invalidArgument('auth expects (username), (username, password), or ({ user: username, pwd: password })');
		}
		if (typeof user !== 'string') return user as Document | undefined;
		return { user, pwd: await evaluationListener.onPrompt?.('Enter password', 'password') };
	}

	async grantRolesToUser(username: string, roles: Roles, writeConcern?: Document): Promise<Document> {
		return this._changeGrants('grantRolesToUser', username, { roles }, writeConcern);
	}

	async revokeRolesFromUser(username: string, roles: Roles, writeConcern?: Document): Promise<Document> {
		return this._changeGrants('revokeRolesFromUser', username, { roles }, writeConcern);
	}

	/** Gives or takes what stands in `granted`, by the command that is named like the method. */
	async _changeGrants(method: string, name: string, granted: Document, writeConcern?: Document): Promise<Document> {
		assertArgsDefinedType([name, ...Object.values(granted)], ['string', true], `Database.${method}`);
		this._emitDatabaseApiCall(method);
		return this._runWithWriteConcern({ [method]: name, ...granted }, writeConcern);
	}

	async getUser(username: string, options: Document = {}): Promise<Document | null> {
		assertArgsDefinedType([username], ['string'], 'Database.getUser');
		this._emitDatabaseApiCall('getUser', { username });
		const command = { usersInfo: { user: username, db: this._name }, ...options };
		const { users } = await this._runReadCommand(command);
		if (!users) throw new VeltoshInternalError('No users were returned from the userInfo command');
		return users.find(({ user }: Document) => user === username) ?? null;
	}

	async getUsers(options: Document = {}): Promise<Document> {
		this._emitDatabaseApiCall('getUsers', { options });
		return this._runReadCommand({ usersInfo: 1, ...options });
	}

	async createRole(role: Document, writeConcern?: Document): Promise<Document> {
		assertArgsDefinedType([role], ['object'], 'Database.createRole');
		assertKeysDefined(role, ['role', 'privileges', 'roles']);
		this._emitDatabaseApiCall('createRole');
		if (role.createRole) throw invalidArgument('Cannot set createRole field in helper method');
		return this._runWithWriteConcern(
			adaptOptions({ role: null, createRole: null }, { createRole: role.role }, role),
			writeConcern,
		);
	}

	async updateRole(rolename: string, changes: Document, writeConcern?: Document): Promise<Document> {
		assertArgsDefinedType([rolename, changes], ['string', 'object'], 'Database.updateRole');
		this._emitDatabaseApiCall('updateRole');
		return this._runWithWriteConcern({ updateRole: rolename, ...changes }, writeConcern);
	}

	async dropRole(rolename: string, writeConcern?: Document): Promise<Document> {
		assertArgsDefinedType([rolename], ['string'], 'Database.dropRole');
		this._emitDatabaseApiCall('dropRole');
		return this._runWithWriteConcern({ dropRole: rolename }, writeConcern);
	}

	async dropAllRoles(writeConcern?: Document): Promise<Document> {
		this._emitDatabaseApiCall('dropAllRoles');
		return this._runWithWriteConcern({ dropAllRolesFromDatabase: 1 }, writeConcern);
	}

	async grantRolesToRole(rolename: string, roles: Roles, writeConcern?: Document): Promise<Document> {
		return this._changeGrants('grantRolesToRole', rolename, { roles }, writeConcern);
	}

	async revokeRolesFromRole(rolename: string, roles: Roles, writeConcern?: Document): Promise<Document> {
		return this._changeGrants('revokeRolesFromRole', rolename, { roles }, writeConcern);
	}

	async grantPrivilegesToRole(rolename: string, privileges: Document[], writeConcern?: Document): Promise<Document> {
		return this._changeGrants('grantPrivilegesToRole', rolename, { privileges }, writeConcern);
	}

	async revokePrivilegesFromRole(rolename: string, privileges: Document[], writeConcern?: Document): Promise<Document> {
		return this._changeGrants('revokePrivilegesFromRole', rolename, { privileges }, writeConcern);
	}

	async getRole(rolename: string, options: Document = {}): Promise<Document | null> {
		assertArgsDefinedType([rolename], ['string'], 'Database.getRole');
		this._emitDatabaseApiCall('getRole', { rolename });
		const command = { rolesInfo: { role: rolename, db: this._name }, ...options };
		const { roles } = await this._runReadCommand(command);
		if (!roles) throw new VeltoshInternalError('No roles returned from rolesInfo command');
		return roles.find(({ role }: Document) => role === rolename) ?? null;
	}

	async getRoles(options: Document = {}): Promise<Document> {
		this._emitDatabaseApiCall('getRoles', { options });
		return this._runReadCommand({ rolesInfo: 1, ...options });
	}
}
