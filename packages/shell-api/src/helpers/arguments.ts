/*
 * Checks what users pass to the shell's methods before it goes further. The assertions return
 * nothing and throw at the first mismatch, while the predicates leave the reaction to their
 * caller. Among positional arguments, documents are handed to a check of their own, and numbers to
 * a conversion that also knows the database's types.
 */
import type { Document } from '@gannet/bson';
import { CommonErrors, VeltoshUnimplementedError } from '@gannet/shell-errors';
import { assertDocument } from './documents';
import { toNumber } from './driver-options';
import { invalidArgument } from './errors';

/** True for anything that is there, "document" for what can be stored, or names of types, where "bson:Long" stands for a BSON value and "number" also for the database's own numbers; undefined is allowed if listed. */
export type Expected = true | string | readonly (string | undefined)[];

export function assertArgsDefinedType(
	values: readonly unknown[],
	expected: readonly Expected[],
	caller?: string,
): void {
	const suffix = caller ? ` (${caller})` : '';
	// The expectations drive the loop, so surplus arguments go unchecked. With [['string',
	// undefined]] a call without arguments passes, while 5 fails as "position 0 must be of type
	// string, got number".
	for (const [position, types] of expected.entries()) {
		const value = values[position];
		if (value === undefined) {
			if (Array.isArray(types) && types.includes(undefined)) continue;
			throw invalidArgument(`Missing required argument at position ${position}${suffix}`);
		}
		if (types === true) continue;
		if (types === 'document') {
			assertDocument(value, `Argument at position ${position}`, caller);
			continue;
		}
		const allowed = [types].flat().filter(type => type !== undefined);
		const bsonType = (value as { _bsontype?: string } | null)?._bsontype;
		// null has the type "object" here, so it passes where "object" is listed.
		if (allowed.includes(typeof value) || (bsonType && allowed.includes(`bson:${bsonType}`))) continue;
		if (allowed.includes('number') && toNumber(value) !== undefined) continue;
		const names = allowed.map(type => type.replace(/^bson:/, '')).join(' or ');
		throw invalidArgument(
			`Argument at position ${position} must be of type ${names}, got ${typeof value} instead${suffix}`,
		);
	}
}

export function assertKeysDefined(record: object | null, keys: readonly string[]): void {
	for (const key of keys) {
		// A null record fails on the first key, whereas a property set to null counts as present.
		if ((record as Record<string, unknown> | null)?.[key] === undefined) {
			throw invalidArgument(`Missing required property: ${JSON.stringify(key)}`);
		}
	}
}

export const isRecord = (value: unknown): value is Document => typeof value === 'object' && value !== null;

export function assertCLI(platform: string, feature: string): void {
	if (platform === 'CLI') return;
	const message = `${feature} are not supported for current platform: ${platform}`;
	throw new VeltoshUnimplementedError(message, CommonErrors.NotImplemented);
}

export const isValidDatabaseName = (name: string): boolean => Boolean(name) && !/[/\\. "\0]/.test(name);
/**
 * Dots are allowed here but not in database names: "a.b" can be a collection, not a database.
 */
export const isValidCollectionName = (name: string): boolean => Boolean(name) && !/[$\0]/.test(name);

export function validateExplainableVerbosity(verbosity: unknown): string {
	// Strings pass without a check of their content; a number such as 1 is refused below.
	if (verbosity === true) return 'allPlansExecution';
	if (verbosity === false || verbosity === undefined || verbosity === null) return 'queryPlanner';
	if (typeof verbosity === 'string') return verbosity;
	throw invalidArgument('verbosity must be a string');
}
