import { checkJSON, type Document, EJSON } from '@gannet/bson';
import { isCollationValid } from '@gannet/veltodb-query-parser';

/** The options of an index by the kind of control that sets them. */
const kinds = {
	unique: 'checkbox',
	name: 'text',
	expireAfterSeconds: 'number',
	partialFilterExpression: 'code',
	wildcardProjection: 'code',
	collation: 'code',
	columnstoreProjection: 'code',
	sparse: 'checkbox',
	buildInRollingProcess: 'checkbox',
} as const;

export type OptionName = keyof typeof kinds;

export type IndexOptions = {
	readonly [Name in OptionName]: { readonly value: string | boolean; readonly enabled: boolean };
};

export const initialOptions = Object.fromEntries(
	Object.entries(kinds).map(([name, kind]) => [name, { value: kind === 'checkbox' ? false : '', enabled: false }]),
) as unknown as IndexOptions;

export const isCheckbox = (name: OptionName) => kinds[name] === 'checkbox';

/** What options that are switched on can't do without. A collation is checked as a whole. */
const neededTexts: { readonly [Name in OptionName]?: string } = {
	expireAfterSeconds: 'the seconds after which documents expire',
	partialFilterExpression: 'a partial filter expression',
	wildcardProjection: 'a wildcard projection',
	columnstoreProjection: 'a columnstore projection',
};

/** What the server is given. Throws an error whose message says what the user has to correct. */
export function readOptions(given: IndexOptions): Document {
	const options: Document = {};
	const textOf = (name: OptionName) => (given[name].enabled ? String(given[name].value).trim() : '');

	if (given.collation.enabled) {
		const collation = isCollationValid(textOf('collation'));
		if (!collation || Object.keys(collation).length === 0) throw new Error('You must provide a valid collation object');
		options.collation = collation;
	}
	// An option that is ticked needs its text: without it the index would be another one than the user has in mind.
	for (const [name, missing] of Object.entries(neededTexts) as [OptionName, string][]) {
		if (given[name].enabled && !textOf(name)) throw new Error(`You must provide ${missing}`);
	}
	for (const name of ['unique', 'sparse'] as const) if (given[name].enabled && given[name].value) options[name] = true;
	if (textOf('name')) options.name = given.name.value;

	const seconds = textOf('expireAfterSeconds');
	// Where a dot stands between thousands, 86.400 is a day. Documents would be gone after a minute and a half.
	if (/\D/.test(seconds)) throw new Error(`Bad TTL: "${seconds}"`);
	if (seconds) options.expireAfterSeconds = Number(seconds);

	for (const name of ['wildcardProjection', 'columnstoreProjection', 'partialFilterExpression'] as const) {
		const text = textOf(name);
		if (!text) continue;
		try {
			checkJSON(text);
			options[name] = EJSON.parse(text);
		} catch (error) {
			throw new Error(`Bad ${name[0].toUpperCase()}${name.slice(1)}: ${error}`);
		}
	}
	return options;
}
