import { isShouldReportAsBugError } from '@gannet/shell-errors';
import type { CallSite, PlaceFinder } from '@gannet/shell-rewriter';

/** What the program throws on purpose. Any other error of its own needs the calls that led there. */
const isForUsers = ({ name }: Error) => /^(Velto|BSON)/.test(name);

/** The stack of an error as its user can read it: with the lines that were typed, and without those of the program. */
export function describeStack(error: Error, calls: readonly CallSite[], findPlace: PlaceFinder): string {
	const lines: string[] = [];
	/** The line within a function whose name the next call tells, unless the function has waited for something. */
	let inner: number | undefined;
	const endInner = () => {
		if (inner !== undefined) lines.push(`line ${inner}`);
		inner = undefined;
	};
	const isBug = isShouldReportAsBugError(error as { code?: unknown });
	for (const call of isBug ? [] : calls) {
		if (call.isAsync()) endInner();
		const place = findPlace(call);
		if (!place) continue;
		if (place.isInner && !call.isAsync()) {
			inner = place.line;
			continue;
		}
		const line = `line ${inner ?? place.line}`;
		inner = undefined;
		const name = place.isInner ? null : call.getFunctionName();
		lines.push(name ? `${name} (${line})` : line);
	}
	endInner();
	const shown = lines.length || (isForUsers(error) && !isBug) ? lines : calls;
	return [Error.prototype.toString.call(error), ...shown.map(line => `    at ${line}`)].join('\n');
}
