import { setField } from '@gannet/gannet-utils';
import { copyDecryptedKeys, markDecrypted } from './decrypted-keys';
import type { Element } from './element';
import type { ElementList } from './element-list';
import { isExpandable, type Members, toTyped } from './values';

export interface GenerateOptions {
	/** Leaves out the fields that queryable encryption keeps in documents. */
	excludeInternalFields?: boolean;
}

const isKept = (element: Element, { excludeInternalFields }: GenerateOptions) =>
	!element.isRemoved() && !(excludeInternalFields && element.isInternalField());

/** The plain record that the elements make up: of two fields with one name the later one counts. */
export function generate(elements: ElementList, options: GenerateOptions = {}): Record<string, unknown> {
	const record = {};
	for (const element of elements) {
		if (!isKept(element, options) || element.isUnnamed()) continue;
		setField(record, String(element.currentKey), element.generateObject(options));
		if (element.decrypted) markDecrypted(record, element.currentKey);
	}
	return record;
}

export function generateArray(elements: ElementList, options: GenerateOptions = {}): unknown[] {
	const list = [];
	for (const element of elements) {
		if (!isKept(element, options)) continue;
		list.push(element.generateObject(options));
		if (element.decrypted) markDecrypted(list, element.currentKey);
	}
	return list;
}

/** The same for a record or a list of which no element exists yet, so that nothing in it can have changed. */
export function copyMembers(members: Members): Members {
	const copyMember = (member: unknown) => (isExpandable(member) ? copyMembers(member) : toTyped(member));
	const copy: Members = Array.isArray(members) ? members.map(copyMember) : {};
	if (!Array.isArray(copy))
		for (const [key, member] of Object.entries(members)) setField(copy, key, copyMember(member));
	copyDecryptedKeys(members, copy);
	return copy;
}
