import { loadTranspiler, type OutputLanguage } from '@gannet/query-transpiler';
import { Namespace } from '@gannet/veltodb-ns';
import type { InputExpression } from './store';

export interface Choices {
	outputLanguage: OutputLanguage;
	includeImports: boolean;
	includeDrivers: boolean;
	/** Only Java has them, and only for queries. */
	useBuilders: boolean;
}

/** The query or pipeline as code of the chosen language. */
export async function runTranspiler(
	input: InputExpression,
	{ outputLanguage, includeImports, includeDrivers, useBuilders }: Choices,
	{ uri, namespace }: { uri: string; namespace: string },
): Promise<string> {
	const transpiler = await loadTranspiler(outputLanguage);
	const isIdiomatic = useBuilders && outputLanguage === 'java' && input.exportMode !== 'Pipeline';
	const { database, collection } = new Namespace(namespace);
	const code = includeDrivers
		? transpiler.compileWithDriver({ options: { uri, database, collection }, ...input }, isIdiomatic)
		: transpiler.compile('aggregation' in input ? input.aggregation : input.filter, isIdiomatic);
	return includeImports ? `${transpiler.getImports()}\n\n${code}`.trim() : code;
}
