import type { Document } from '@gannet/bson';
import { setField } from '@gannet/gannet-utils';

/** Asks for the fields with these paths and nothing else. */
export function projectionFromPaths(paths: readonly (readonly string[])[]): Document {
	const projection: Document = {};
	for (const path of paths) {
		let part = projection;
		for (const [place, name] of path.entries()) {
			const member = Object.hasOwn(part, name) ? part[name] : undefined;
			if (member === 1) break; // the whole of a field that is above this one
			if (place === path.length - 1) setField(part, name, 1);
			else if (!member) setField(part, name, {});
			part = part[name];
		}
	}
	if (!Object.hasOwn(projection, '_id')) projection._id = 0;
	return projection;
}

export const queryHasProjection = (query?: { projection?: Document | null }): boolean =>
	Object.keys(query?.projection ?? {}).length > 0;
