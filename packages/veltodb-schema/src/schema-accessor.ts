/*
 * Holds one finished analysis and turns it into three kinds of JSON Schema through converters
 * handed in by the caller, so that this class needs no more than their type. Each getter looks at
 * its own cached field first and runs its converter only if that is empty.
 */
import type { AnalyzedSchema } from './analyzed-schema';
import type { SchemaConverter } from './converters';
import type { JSONSchema } from './json-schema';

type Options = Parameters<SchemaConverter>[1];

/** An analysed schema in each of its forms. A form is made when it is first asked for, and then kept. */
export class InternalSchemaBasedAccessor {
	readonly internalSchema: AnalyzedSchema;
	readonly converters: Record<'internalToStandard' | 'internalToVeltoDB' | 'internalToExpanded', SchemaConverter>;
	standardJSONSchema?: JSONSchema;
	veltodbJSONSchema?: JSONSchema;
	expandedJSONSchema?: JSONSchema;

	constructor(internalSchema: AnalyzedSchema, converters: InternalSchemaBasedAccessor['converters']) {
		this.internalSchema = internalSchema;
		this.converters = converters;
	}

	async getInternalSchema(): Promise<AnalyzedSchema> {
		return this.internalSchema;
	}

	/**
	 * `options` matter only to a call that converts; once the form is kept, later calls get the
	 * same object whatever they pass. If the converter fails, nothing is stored and the next call
	 * tries again.
	 */
	async getStandardJsonSchema(options?: Options): Promise<JSONSchema> {
		this.standardJSONSchema ??= await this.converters.internalToStandard(this.internalSchema, options);
		return this.standardJSONSchema;
	}

	async getVeltoDBJsonSchema(options?: Options): Promise<JSONSchema> {
		this.veltodbJSONSchema ??= await this.converters.internalToVeltoDB(this.internalSchema, options);
		return this.veltodbJSONSchema;
	}

	async getExpandedJSONSchema(options?: Options): Promise<JSONSchema> {
		this.expandedJSONSchema ??= await this.converters.internalToExpanded(this.internalSchema, options);
		return this.expandedJSONSchema;
	}
}
