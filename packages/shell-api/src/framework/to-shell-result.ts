import type { ShellResult } from '../shell-result';
import { asPrintable, getShellApiType, isObject, markersOf, resultSource } from './markers';

/** Waits for a value, if need be, and makes it ready to be shown. */
export async function toShellResult(value: unknown): Promise<ShellResult> {
	if (!isObject(value)) return { type: null, rawValue: value, printable: value };
	if (typeof (value as { then?: unknown }).then === 'function') return toShellResult(await value);
	const markers = markersOf(value);
	const printable = typeof markers[asPrintable] === 'function' ? await markers[asPrintable]() : value;
	return { type: getShellApiType(value), rawValue: value, printable, source: markers[resultSource] };
}
