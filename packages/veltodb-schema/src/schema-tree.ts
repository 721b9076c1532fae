import type { Sample } from './sample';
import type { TextCounts } from './text-counts';

/** What the analyzer gathers while documents arrive: each field with its types, each type with what it holds. */
export interface FieldEntry {
	name: string;
	path: string[];
	count: number;
	types: Map<string, TypeEntry>;
}

export interface TypeEntry {
	name: string;
	bsonType: string;
	path: string[];
	count: number;
	/** Of lists. */
	types?: Map<string, TypeEntry>;
	lengths?: number[];
	/** Of documents. */
	fields?: Map<string, FieldEntry>;
	/** Of everything else. */
	sample?: Sample;
	/** Of texts, if asked for. */
	texts?: TextCounts;
}
