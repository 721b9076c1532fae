export { getUseCommand } from './use-command';

const compareCodeUnits = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);

/** A namespace text ("database.collection"), split at its first dot and classified. */
export class Namespace {
	static readonly MAX_DATABASE_NAME_LENGTH = 128;

	readonly ns: string;
	readonly dotIndex: number;
	readonly database: string;
	readonly collection: string;
	readonly system: boolean;
	readonly oplog: boolean;
	readonly command: boolean;
	/** Belongs to the server: an oplog, a command, a system collection or the database "config". */
	readonly special: boolean;
	/** Special, or in one of the databases "local" and "admin". */
	readonly specialish: boolean;
	readonly normal: boolean;
	readonly validDatabaseName: boolean;
	readonly validCollectionName: boolean;

	constructor(ns: string) {
		this.ns = ns;
		this.dotIndex = ns.indexOf('.');
		this.database = this.dotIndex < 0 ? ns : ns.slice(0, this.dotIndex);
		this.collection = this.dotIndex < 0 ? '' : ns.slice(this.dotIndex + 1);
		this.system = /^(system|enxcol_)\./.test(this.collection);
		this.oplog = /local\.oplog\.(\$main|rs)/.test(ns);
		this.command = this.collection === '$cmd' || this.collection.startsWith('$cmd.sys');
		this.special = this.oplog || this.command || this.system || this.database === 'config';
		this.specialish = this.special || this.database === 'local' || this.database === 'admin';
		this.normal = this.oplog || !ns.includes('$');
		this.validDatabaseName =
			!/[\\/". ]/.test(this.database) && this.database.length <= Namespace.MAX_DATABASE_NAME_LENGTH;
		this.validCollectionName = this.collection !== '' && (this.oplog || !/[\0$]/.test(this.collection));
	}

	isCommand() {
		return this.command;
	}
	isSpecial() {
		return this.special;
	}
	isSystem() {
		return this.system;
	}
	isOplog() {
		return this.oplog;
	}
	isNormal() {
		return this.normal;
	}
	toString() {
		return this.ns;
	}

	/** Sorts in place; what belongs to the server comes last and keeps its order. */
	static sort(namespaces: string[]): string[] {
		const isSpecialish = new Map(namespaces.map(ns => [ns, new Namespace(ns).specialish]));
		return namespaces.sort((a, b) => {
			const order = Number(isSpecialish.get(a)) - Number(isSpecialish.get(b));
			return order || (isSpecialish.get(a) ? 0 : compareCodeUnits(a, b));
		});
	}
}
