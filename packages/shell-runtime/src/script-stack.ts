import { isShouldReportAsBugError } from '@gannet/shell-errors';
import type { CallSite, PlaceFinder } from '@gannet/shell-rewriter';

/** The stack of an error as its user can read it: with the lines that were typed, and without those of the program. */
export function describeStack(error: Error, calls: readonly CallSite[], findPlace: PlaceFinder): string {
	const lines: string[] = [];
	/** The line within a function whose name the next call tells. */
	let inner: number | undefined;
	for (const call of isShouldReportAsBugError(error as { code?: unknown }) ? [] : calls) {
		const place = findPlace(call);
		if (!place) continue;
		const line = `line ${inner ?? place.line}`;
		inner = place.isInner && !call.isAsync() ? place.line : undefined;
		if (inner !== undefined) continue;
		const name = place.isInner ? null : call.getFunctionName();
		lines.push(name ? `${name} (${line})` : line);
	}
	const shown = lines.length ? lines : calls;
	return [Error.prototype.toString.call(error), ...shown.map(line => `    at ${line}`)].join('\n');
}
