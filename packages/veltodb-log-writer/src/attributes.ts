import { EJSON } from '@gannet/bson';

/** Attributes as Extended JSON. What can't be written exactly is copied, and in the end described: no line is ever lost. */
export function printAttributes(attributes: unknown): string | undefined {
	const forms = [
		() => attributes,
		() => structuredClone(attributes),
		() => JSON.parse(JSON.stringify(attributes)),
		() => ({ _inspected: inspect(attributes) }),
	];
	for (const form of forms) {
		try {
			return EJSON.stringify(form());
		} catch {}
	}
}

/** A readable text of any value; members that lead back to a record around them are named instead of followed. */
function inspect(value: unknown): string {
	const path: unknown[] = [];
	try {
		return JSON.stringify(value, function (_key, member) {
			while (path.length > 0 && path.at(-1) !== this) path.pop();
			if (path.includes(member)) return '[Circular]';
			if (typeof member === 'object') path.push(member);
			return ['bigint', 'function', 'symbol'].includes(typeof member) ? String(member) : member;
		});
	} catch {
		return Object.prototype.toString.call(value);
	}
}
