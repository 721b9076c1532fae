import { BSONError } from './bson-error';
import { BSONValue, type Print, printPlainly } from './bson-value';
import type { Document } from './document';
import { rememberSources } from './whole-doubles';

export class MinKey extends BSONValue {
	readonly _bsontype = 'MinKey';

	toJSON(): unknown {
		return { $minKey: 1 };
	}

	inspect(): string {
		return 'new MinKey()';
	}
}

export class MaxKey extends BSONValue {
	readonly _bsontype = 'MaxKey';

	toJSON(): unknown {
		return { $maxKey: 1 };
	}

	inspect(): string {
		return 'new MaxKey()';
	}
}

export class BSONSymbol extends BSONValue {
	readonly _bsontype = 'BSONSymbol';
	readonly value: string;

	constructor(value: string) {
		super();
		this.value = value;
	}

	override valueOf(): string {
		return this.value;
	}

	override toString(): string {
		return this.value;
	}

	toJSON(): unknown {
		return { $symbol: this.value };
	}

	inspect(): string {
		return `new BSONSymbol(${JSON.stringify(this.value)})`;
	}
}

export class Code extends BSONValue {
	readonly _bsontype = 'Code';
	readonly code: string;
	readonly scope: Document | null;

	constructor(code: string | ((...args: never[]) => unknown), scope: Document | null = null) {
		super();
		this.code = String(code);
		this.scope = scope;
	}

	override toString(): string {
		return this.code;
	}

	toJSON(): Document {
		return this.scope ? { $code: this.code, $scope: this.scope } : { $code: this.code };
	}

	inspect(_depth?: number, options?: unknown, print: Print = printPlainly): string {
		return `new Code(${JSON.stringify(this.code)}${this.scope ? `, ${print(this.scope, options)}` : ''})`;
	}
}

/** A reference to a document of another collection, perhaps in another database. */
export class DBRef extends BSONValue {
	readonly _bsontype = 'DBRef';
	readonly collection: string;
	readonly oid: unknown;
	readonly db: string | undefined;
	readonly fields: Document;

	constructor(collection: string, oid: unknown, db?: string, fields: Document = {}) {
		super();
		this.collection = collection;
		this.oid = oid;
		this.db = db;
		this.fields = fields;
	}

	/** The document that stands for the reference in BSON and in Extended JSON. */
	toJSON(): Document {
		const database = this.db === undefined ? {} : { $db: this.db };
		const document = { $ref: this.collection, $id: this.oid, ...database, ...this.fields };
		rememberSources(document, [this]);
		return document;
	}

	/** A document in the form of a reference becomes one, if exactly that document can be made of it again. */
	static fromDocument(document: Document): Document | DBRef {
		if (!Object.hasOwn(document, '$ref')) return document;
		const { $ref, $id, $db, ...fields } = document;
		const [first, second, third] = Object.keys(document);
		const isReference = first === '$ref' && second === '$id' && typeof $ref === 'string';
		const hasDatabase = third === '$db' && typeof $db === 'string';
		if (!isReference || !(hasDatabase || !('$db' in document))) return document;
		const reference = new DBRef($ref, $id, $db, fields);
		rememberSources(reference, [document]);
		return reference;
	}

	inspect(_depth?: number, options?: unknown, print: Print = printPlainly): string {
		const rest = [this.db, this.fields]
			.filter(part => part && Object.keys(part).length)
			.map(part => print(part, options));
		return `new DBRef(${[JSON.stringify(this.collection), print(this.oid, options), ...rest].join(', ')})`;
	}
}

/** A regular expression of the server's kind. */
export class BSONRegExp extends BSONValue {
	readonly _bsontype = 'BSONRegExp';
	readonly pattern: string;
	readonly options: string;

	constructor(pattern: string, options = '') {
		super();
		if (pattern.includes('\0') || options.includes('\0')) throw new BSONError('A BSONRegExp holds no NUL character');
		this.pattern = pattern;
		this.options = BSONRegExp.parseOptions(options);
	}

	/** Leaves out the flags that say how to search and not what to find. */
	static fromRegExp({ source, flags }: RegExp): BSONRegExp {
		return new BSONRegExp(source, flags.replace(/[^imsu]/g, ''));
	}

	/** Old documents hold options that no new expression may have. */
	static fromStored(pattern: string, options: string): BSONRegExp {
		return Object.assign(new BSONRegExp(pattern), { options });
	}

	/** The option letters in their order. */
	static parseOptions(options = ''): string {
		const letters = [...new Set(options)].sort().join('');
		if (/[^ilmsux]/.test(letters))
			throw new BSONError(`The options of a BSONRegExp are letters of "ilmsux", not "${options}"`);
		return letters;
	}

	override toString(): string {
		return `/${this.pattern}/${this.options}`;
	}

	toJSON(): unknown {
		return { $regularExpression: { pattern: this.pattern, options: this.options } };
	}

	inspect(): string {
		return `new BSONRegExp(${JSON.stringify(this.pattern)}${this.options && `, "${this.options}"`})`;
	}
}

/** The language's own expression, if exactly this one can be made of it again. */
export function toRegExp({ pattern, options }: BSONRegExp): RegExp | undefined {
	if (!/^[imsu]*$/.test(options)) return undefined;
	try {
		const expression = new RegExp(pattern, options);
		return expression.source === pattern && expression.flags === options ? expression : undefined;
	} catch {
		return undefined; // the server knows forms that JavaScript doesn't
	}
}
