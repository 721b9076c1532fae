import type { DriverProgram } from './language';

interface Layout {
	indent?: string;
	/** Stands at the ends of a line that holds all members. */
	padding?: string;
	/** After the last member too, when each has its own line. */
	trailingComma?: boolean;
}

const maxLength = 60;

/** What stands between the brackets of a literal: on one line if that is short, else each member on its own. */
export function layOut(members: readonly string[], depth: number, layout: Layout = {}): string {
	const { indent = '    ', padding = '', trailingComma = false } = layout;
	if (fitsOnLine(members)) return members.length ? padding + members.join(', ') + padding : '';
	// The members are added up and not joined: inner literals would be copied at each level.
	let text = '';
	for (const member of members) text += `${text && ','}\n${indent.repeat(depth + 1)}${member}`;
	return `${text}${trailingComma ? ',' : ''}\n${indent.repeat(depth)}`;
}

export function fitsOnLine(members: readonly string[]): boolean {
	let length = 0;
	for (const member of members) {
		length += member.length + 2;
		if (length > maxLength) return false;
	}
	return !members.some(member => member.includes('\n'));
}

/** Moves all lines but the first to the right. */
export const indentBy = (indent: string, code: string): string => code.replaceAll('\n', `\n${indent}`);

/** A number as a literal that no language takes for an integer. */
const doubleLiteral = (value: number): string => {
	const text = Object.is(value, -0) ? '-0' : String(value);
	return /[.e]/.test(text) ? text : `${text}.0`;
};

/** A literal, or the language's own text for what isn't a number or has no end. */
export function writeDouble(value: number, notANumber: string, infinity: string): string {
	if (Number.isNaN(value)) return notANumber;
	return Number.isFinite(value) ? doubleLiteral(value) : `${value < 0 ? '-' : ''}${infinity}`;
}

/** Adds a whole number to what some code gives. */
export const add = (code: string, number: number, integer: (digits: string) => string = String) =>
	`${code} ${number < 0 ? '-' : '+'} ${integer(String(Math.abs(number)))}`;

/** Year, month … down to the fraction of a second, of which a millisecond has as many units. */
export const utcFields = (date: Date, units = 1): string =>
	[
		...[date.getUTCFullYear(), date.getUTCMonth() + 1, date.getUTCDate()],
		...[date.getUTCHours(), date.getUTCMinutes(), date.getUTCSeconds(), date.getUTCMilliseconds() * units],
	].join(', ');

export const fitsInt32 = (digits: string) => Number(digits) === (Number(digits) | 0);

/** `deleteMany` as `delete_many`, and as `DeleteMany`. */
export const inWords = (name: string) => name.replace(/(?<=[a-z])(?=[A-Z])/g, '_').toLowerCase();
export const capitalized = (name: string) => name[0].toUpperCase() + name.slice(1);

/** The calls from the client to the result, with the code of their arguments. */
export const getCalls = (
	{ database, collection, method, variable, deleteOptions, cursorCalls }: DriverProgram,
	string: (value: string) => string,
	variableCode: string = variable,
) => [
	['db', string(database)],
	['collection', string(collection)],
	[method, deleteOptions ? `${variableCode}, ${deleteOptions}` : variableCode],
	...cursorCalls,
];
