/*
 * Compiles text in shell syntax into code of one target language, either as a lone expression or
 * as a program that runs a query. Both ways start with `#begin`, which sets up an empty map of
 * imports, an empty set of declarations and a generator for this call alone. Each text is then
 * parsed, narrowed to its one expression and written, while the language reports the imports and
 * declarations it needs. Declarations go before the result; imports stay behind for `getImports`,
 * which has to be asked before the next compile replaces them.
 */
import { CodeGenerator } from './code-generator';
import {
	ShellTranspilersError,
	ShellTranspilersInternalError,
	ShellTranspilersRuntimeError,
	ShellTranspilersUnimplementedError,
} from './errors';
import type { ExportMode, Language, QueryPart } from './languages/language';
import { getExpression, refuse } from './syntax/literals';
import { getTree } from './syntax/parser';
import type { RuleNode } from './syntax/tree';

/**
 * The order here is the order of the cursor calls in the program, whatever order the parts of the
 * query came in.
 */
const cursorOptions = ['project', 'sort', 'collation', 'hint', 'skip', 'limit', 'maxTimeMS'] as const;
const deleteOptions = ['collation', 'hint'] as const;

/** A query or a pipeline in shell syntax, and what it runs on. */
export interface DriverQuery extends Partial<Record<QueryPart, string>> {
	readonly options: { readonly uri: string; readonly database: string; readonly collection: string };
	readonly exportMode: ExportMode;
}

/** Turns shell syntax into one language. The imports belong to what was compiled last. */
export class Transpiler {
	readonly #language: Language;
	#getImports = () => '';

	constructor(language: Language) {
		this.#language = language;
	}

	/** The code of one expression. `idiomatic` code uses builders, where the language has them. */
	compile(input: string, idiomatic = true): string {
		const { compilePart, declarations } = this.#begin(false);
		return withKnownErrors(() => {
			const code = compilePart(undefined, input, idiomatic);
			// The set is read after `compilePart` has run, since the language fills it through
			// `declare` while code is being written.
			return [...declarations, code].join('\n\n');
		});
	}

	/** A program that connects and runs the query. An error in one of its texts has its name as `part`. */
	compileWithDriver({ options, exportMode, ...parts }: DriverQuery, idiomatic = true): string {
		const { write, compilePart, declarations } = this.#begin(true);
		const isDelete = exportMode === 'Delete Query';
		return withKnownErrors(() => {
			const compiled = Object.fromEntries(
				Object.entries(parts).map(([part, text]) => {
					try {
						// Beside the filter of a deletion stands a document that holds the rest.
						const depth = isDelete && part !== 'filter' ? 1 : 0;
						// A depth of 1 also keeps builders out, for `compilePart` uses them at
						// depth 0 only.
						return [part, compilePart(part as QueryPart, text, idiomatic, depth)];
					} catch (error) {
						// The error is extended in place, not replaced, so that `withKnownErrors`
						// still recognises its class.
						throw Object.assign(error as Error, { part });
					}
				}),
			) as Partial<Record<QueryPart, string>>;
			// Checked after the parts are compiled, so a mistake in a text is reported before
			// missing metadata.
			if (!options?.uri || !options.database || !options.collection)
				throw new ShellTranspilersInternalError('Missing required metadata to generate drivers syntax');
			// When both are given, the aggregation wins.
			const code = compiled.aggregation ?? compiled.filter;
			if (code === undefined)
				throw new ShellTranspilersInternalError(
					"Need to pass 'aggregation' or 'filter' when compiling with driver syntax",
				);
			if (!write.driver)
				throw new ShellTranspilersUnimplementedError('Generating driver syntax not implemented for current language');
			const isPipeline = compiled.aggregation !== undefined;
			// Parts that were not given leave no entry: with only `limit` and `sort` present,
			// `cursorOptions` yields the pairs for `sort` and `limit`, in that order.
			const getCodes = (names: readonly QueryPart[]) =>
				names.flatMap(name => (compiled[name] === undefined ? [] : [[name, compiled[name]] as const]));
			const besideFilter = isDelete ? getCodes(deleteOptions) : [];
			const program = write.driver({
				...options,
				variable: isPipeline ? 'pipeline' : 'filter',
				code,
				method: isPipeline ? 'aggregate' : isDelete ? 'deleteMany' : 'find',
				deleteOptions: besideFilter.length ? write.object(besideFilter, 0) : undefined,
				cursorCalls: isDelete ? [] : getCodes(cursorOptions),
			});
			return [...declarations, program].join('\n\n');
		});
	}

	/** The imports that the code of the last call needs. */
	getImports(): string {
		return this.#getImports();
	}

	#begin(isProgram: boolean) {
		const imports = new Map<string, Set<string>>();
		// Names add up over repeated calls for one module, and a call without names still records
		// the module.
		const need = (module: string, ...names: string[]) =>
			void imports.set(module, new Set([...(imports.get(module) ?? []), ...names]));
		const declarations = new Set<string>();
		const write = this.#language({ need, declare: statement => declarations.add(statement) });
		const generator = new CodeGenerator(write);
		// Runs when asked, so it sees what was needed after this point. As it is set before
		// compiling, a failed compile replaces the earlier imports too.
		this.#getImports = () => {
			const lines = [...imports.keys()]
				.sort()
				.map(module => write.import(module, [...(imports.get(module) ?? [])].sort()));
			// The head's own line break and the one from `join` leave a blank line before the
			// imports.
			return [...(isProgram && write.programHead ? [`${write.programHead}\n`] : []), ...lines].join('\n');
		};
		const compilePart = (part: QueryPart | undefined, input: string, idiomatic: boolean, depth = 0): string => {
			const expression = getStatement(getTree(input));
			if (idiomatic && write.builders && !depth) return write.builders(part, expression, generator);
			// The order of keys carries meaning in these two, so they have a method of their own.
			const isOrder = part === 'sort' || part === 'hint';
			return isOrder ? generator.generateSort(expression, depth) : generator.generate(expression, depth);
		};
		return { write, compilePart, declarations };
	}
}

/** The expression that is all of the input. */
export function getStatement(program: RuleNode): RuleNode {
	const statements = program.childrenOf('SourceElements').flatMap(({ children }) => children as RuleNode[]);
	const elements = statements.filter(({ kind }) => kind === 'SourceElement');
	const [statement] = elements.map(element => element.child('Statement').children[0] as RuleNode);
	// A lone `;` counts as no statement, but beside another statement an empty one counts like any
	// other.
	const count = statement?.kind === 'EmptyStatement' && elements.length === 1 ? 0 : elements.length;
	if (count !== 1)
		throw new ShellTranspilersRuntimeError(
			`Expression contains ${count} statements. Input should be a single statement`,
		);
	return statement.kind === 'ExpressionStatement'
		? getExpression(statement.child('ExpressionSequence'))
		: refuse(statement);
}

/** Makes every failure one of the transpilers. */
export function withKnownErrors<Result>(run: () => Result): Result {
	try {
		// `run` has to be synchronous: a rejected promise would pass by the `catch`.
		return run();
	} catch (error) {
		if (error instanceof ShellTranspilersError) throw error;
		throw new ShellTranspilersInternalError((error as Error).message, error as Error);
	}
}
