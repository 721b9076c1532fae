import type { AnalyzedType } from './analyzed-schema';

/** The keywords that the three forms use. The two annotated with "x-" stand only in the expanded form. */
export interface JSONSchema {
	$schema?: string;
	$ref?: string;
	type?: string | string[];
	bsonType?: string | string[];
	'x-bsonType'?: string;
	'x-metadata'?: Pick<AnalyzedType, 'hasDuplicates' | 'probability' | 'count'>;
	'x-sampleValues'?: unknown[];
	required?: string[];
	properties?: Record<string, JSONSchema>;
	additionalProperties?: boolean;
	items?: JSONSchema;
	anyOf?: JSONSchema[];
	oneOf?: JSONSchema[];
	enum?: string[];
	const?: number | boolean;
	pattern?: string;
	format?: string;
	minimum?: number;
	$defs?: Record<string, JSONSchema>;
}
