import type { ResultSource } from '../shell-result';

// Under these names values carry what the shell has to know of them. Nobody who lists or prints a value sees that.

export const shellApiType: unique symbol = Symbol.for('@@veltosh.shellApiType');
/** A method that gives the form in which a value is shown. */
export const asPrintable: unique symbol = Symbol.for('@@veltosh.asPrintable');
/** A method that gives the database and the collection that an object stands for. */
export const namespaceInfo: unique symbol = Symbol.for('@@veltosh.namespaceInfo');
export const resultSource: unique symbol = Symbol.for('@@veltosh.resultSource');
/** Marks promises for which scripts needn't wait themselves. */
export const syntheticPromise: unique symbol = Symbol.for('@@veltosh.syntheticPromise');
/** Marks objects over which scripts can loop as if they were lists. */
export const syntheticAsyncIterable: unique symbol = Symbol.for('@@veltosh.syntheticAsyncIterable');

/** What the platform calls to print an object inside another. */
export const inspectHook: unique symbol = Symbol.for('nodejs.util.inspect.custom');

type Marked = {
	[shellApiType]?: string;
	[asPrintable]?(): unknown;
	[resultSource]?: ResultSource;
};

export const isObject = (value: unknown): value is object =>
	(typeof value === 'object' && value !== null) || typeof value === 'function';

/** What a value may carry. Nothing for what isn't an object. */
export const markersOf = (value: unknown): Marked => (isObject(value) ? value : {});

export const getShellApiType = (value: unknown): string | null => markersOf(value)[shellApiType] ?? null;

export function addHiddenDataProperty<T extends object>(object: T, name: PropertyKey, value: unknown): T {
	return Object.defineProperty(object, name, { value, writable: true, configurable: true, enumerable: false });
}
