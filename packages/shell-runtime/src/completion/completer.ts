/*
 * Turns an unfinished line into the whole lines that it could become. Shell commands such as "use"
 * are tried first and exclude everything else; otherwise the chain at the end of the line is
 * followed link by link to a class, whose methods, collection names or operators are offered. What
 * the API version, server version, topology or environment rules out is dropped, while facts that
 * are unknown rule out nothing. A second completer, which works by types, shares only the handling
 * of commands.
 */
import { isVersionWithin } from '@gannet/gannet-utils';
import {
	ACCUMULATORS,
	BSON_TYPES,
	CONVERSION_OPERATORS,
	type CompletionRow,
	DATABASE,
	EXPRESSION_OPERATORS,
	ON_PREM,
	QDL,
	QUERY_OPERATORS,
	SKYLOFT,
	STAGE_OPERATORS,
	wrapField,
} from '@gannet/query-vocabulary';
import {
	type AutocompleteParameters,
	type AutocompletionContext,
	type MethodSignature,
	type ShellInstanceState,
	signatures,
} from '@gannet/shell-api';
import { getUseCommand } from '@gannet/veltodb-ns';
import { type CallChain, findCallChain } from './call-chain';

/** Lines that the input could become, and the input. "exclusive" when nothing else could complete it. */
type CompleterResult = [completions: string[], line: string, marker?: 'exclusive'];
export type Completer = (line: string) => Promise<CompleterResult>;

/**
 * Accumulators are missing here, as they depend on the stage: withAccumulators adds them.
 */
const BASE_COMPLETIONS: readonly CompletionRow[] = [
	...EXPRESSION_OPERATORS,
	...CONVERSION_OPERATORS,
	...BSON_TYPES,
	...STAGE_OPERATORS,
];
const MATCH_COMPLETIONS: readonly CompletionRow[] = [...QUERY_OPERATORS, ...BSON_TYPES];
/**
 * Only stages that run on a database and nowhere else: `db.aggregate([{ $curr` finds "$currentOp",
 * but "$mat" finds nothing.
 */
const DATABASE_STAGES: readonly CompletionRow[] = STAGE_OPERATORS.filter(
	({ namespaces }) => namespaces?.length === 1 && namespaces[0] === DATABASE,
);

/** Completes from what the shell knows anyway: its methods, the names of collections, and the operators of queries. */
export async function completer(parameters: AutocompleteParameters, line: string): Promise<CompleterResult> {
	// An empty list counts as an answer, too: `use a b` ends here without completions instead of
	// being searched for methods. Only undefined means that the line is no command.
	const byCommand = await completeCommand(line, ({ shellCommandCompleter }) => shellCommandCompleter, parameters);
	if (byCommand) return [byCommand, line, 'exclusive'];

	const chain = findCallChain(line, ['db', ...Object.keys(rootClasses)]);
	// Without a chain the whole line is the prefix of a global method, so "PRI" gives "print" and
	// "printjson".
	return [chain ? await completeChain(parameters, line, chain) : findMethods(parameters, 'ShellApi', line), line];
}

const rootClasses: Record<string, string> = { sh: 'Shard', rs: 'ReplicaSet', config: 'ShellConfig', sp: 'Streams' };

/**
 * Each result is a whole line: the part before the last link stays as typed, and only that link is
 * completed.
 */
async function completeChain(parameters: AutocompleteParameters, line: string, chain: CallChain): Promise<string[]> {
	const { root, links, before } = chain;
	const last = links.at(-1) ?? '';
	const completeMethods = (className: string) =>
		findMethods(parameters, className, last).map(name => `${before}.${name}`);
	const completeOperators = (rows: readonly CompletionRow[]) => filterOperators(parameters, rows, line);

	// These roots have methods of their own but no collections. Only "sp" goes one link deeper,
	// where the first link names a processor.
	if (root !== 'db') {
		if (links.length === 1) return completeMethods(rootClasses[root] ?? '');
		return root === 'sp' && links.length === 2 ? completeMethods('StreamProcessor') : [];
	}
	// The last link is still being typed, so it doesn't count. For `db.users.find().lim` the class
	// goes from Database to Collection to Cursor, whose methods are then searched for "lim".
	const className = links.slice(0, -1).reduce<string | undefined>(getClassBehind, 'Database');
	if (className === 'Database') {
		if (/aggregate\s*\(\s*\[\s*\{/.test(last)) {
			// Up to one brace in the line, the name of a stage is expected; a further brace means
			// that the cursor is inside a stage.
			const isStage = line.split('{').length <= 2;
			return completeOperators(isStage ? DATABASE_STAGES : withAccumulators(parameters, last));
		}
		const findNames = (prefix: string) => parameters.getCollectionCompletionsForCurrentDb(prefix);
		const [, quote] = /^\[(["'])/.exec(last) ?? [];
		// The bracket and the quote are cut off for the search: `["with` looks for "with" and
		// gives `db["with-dash`.
		if (quote) return (await findNames(last.slice(2))).map(name => `${before}[${beginText(name, quote)}`);
		const names = await findNames(last.trim());
		return [...completeMethods('Database'), ...names.map(name => before + readCollection(name))];
	}
	// An open argument with a brace or bracket asks for operators rather than methods. Any method
	// but aggregate is taken to expect a query.
	if (className === 'Collection' && /\([[{]/.test(last)) {
		return completeOperators(hasWord(last, 'aggregate') ? withAccumulators(parameters, last) : MATCH_COMPLETIONS);
	}
	return className ? completeMethods(className) : [];
}

const isName = (link: string) => /^\s*[\p{ID_Continue}$]+\s*$|^\[/u.test(link);

/** What a link of a chain gives. Names behind that of a collection belong to it: `db.orders.archive`. */
function getClassBehind(className: string | undefined, link: string): string | undefined {
	// Calls other than getCollection lead to no known class, and undefined stays undefined for all
	// links behind them.
	if (className === 'Database') return isName(link) || hasWord(link, 'getCollection') ? 'Collection' : undefined;
	// A cursor stays a cursor through its methods, so `find().sort().lim` still completes.
	if (className !== 'Collection') return className;
	if (hasWord(link, 'aggregate')) return 'AggregationCursor';
	if (hasWord(link, 'find')) return 'Cursor';
	return isName(link) ? 'Collection' : undefined;
}

/** A text up to its end: the editor has closed quotes and brackets. */
function beginText(name: string, quote: string): string {
	// wrapField quotes the name, and its outer quotes are cut off. The typed quote takes the place
	// of the first one, and within single quotes each apostrophe needs a backslash, or it would
	// end the text.
	const inside = wrapField(name, true).slice(1, -1);
	return quote + (quote === "'" ? inside.replaceAll("'", "\\'") : inside);
}

/**
 * Parts behind a dot may begin with an underscore, the first may not. "old.users" passes; "2020"
 * and "with-dash" don't.
 */
const identifiers = /^[\p{ID_Start}$][\p{ID_Continue}$]*(\.[\p{ID_Start}$_][\p{ID_Continue}$]*)*$/u;

/** Reads a collection from its database. Its name is a stranger's: it must not run as code, nor lead to a method. */
function readCollection(name: string): string {
	const [first = '', ...others] = name.split('.');
	// The second check finds what every object inherits, such as "constructor".
	const isMethod = (className: string, name: string) => name in methodsOf(className) || name in {};
	// Brackets wouldn't help here: `db["dropDatabase"]` is the same method as `db.dropDatabase`.
	// Only getCollection takes the name as a name.
	if (name.startsWith('_') || isMethod('Database', name)) return `.getCollection(${wrapField(name, true)})`;
	const isPlain =
		identifiers.test(name) && !isMethod('Database', first) && !others.some(other => isMethod('Collection', other));
	// With dots, "stats.evil" would begin at the method stats and "evil.drop" end at the method
	// drop, so both are put in brackets as one name.
	return isPlain ? `.${name}` : `[${wrapField(name, true)}]`;
}

/**
 * Whole words only: "findOne" doesn't count as "find". The word becomes part of a pattern, so it
 * must not contain special characters.
 */
const hasWord = (text: string, word: string) => new RegExp(`\\b${word}\\b`).test(text);

/** Completes what follows a command such as "use"; an empty list for anything else. */
export const directCommandCompleter = async (context: AutocompletionContext, line: string): Promise<string[]> =>
	(await completeCommand(line, ({ newShellCommandCompleter }) => newShellCommandCompleter, context)) ?? [];

/**
 * Gives undefined if the line doesn't begin with a command, and a list, perhaps an empty one, if
 * it does. The two callers differ only in the completer they pick from the signature and in the
 * sources it reads.
 */
async function completeCommand<Sources>(
	line: string,
	getCompleter: (
		method: MethodSignature,
	) => ((sources: Sources, words: string[]) => Promise<string[] | undefined>) | undefined,
	sources: Sources,
): Promise<string[] | undefined> {
	// Each word keeps the blanks that follow it.
	const words = line.split(/(?<!\S)(?=\S)/);
	const command = findCommand(words[0]?.trim() ?? '');
	if (!command?.isDirectShellCommand) return undefined;
	const complete = getCompleter(command);
	if (!complete) return [line];
	// A command alone is treated as if a blank and an empty word followed: "use" becomes "use "
	// and "", which offers every database.
	if (words.length === 1) words.splice(0, 1, line.replace(/\S$/, '$& '), '');
	const completions = await complete(
		sources,
		words.map(word => word.trim()),
	);
	const before = words.slice(0, -1).join('');
	return (completions ?? []).map(completion => {
		// A name that can't stand bare behind "use" comes as a call, which replaces the whole line
		// instead of being added to it.
		const useCommand = command === findCommand('use') ? getUseCommand(completion) : '';
		return useCommand.startsWith('use(') ? useCommand : before + completion;
	});
}

/** Some classes come with features that may not be there. */
const methodsOf = (className: string): Record<string, MethodSignature> => signatures[className]?.attributes ?? {};

/** A command such as "show" is a method that every script has. */
function findCommand(name: string): MethodSignature | undefined {
	const commands = methodsOf('ShellApi');
	// Only own entries count, or a line such as "constructor" would find what objects inherit.
	return Object.hasOwn(commands, name) ? commands[name] : undefined;
}

/** The methods that begin like this, and that the deployment knows. */
function findMethods(parameters: AutocompleteParameters, className: string, prefix: string): string[] {
	const api = parameters.apiVersionInfo();
	const serverVersion = parameters.connectionInfo()?.server_version;
	const topology = parameters.topology();

	const isKnown = ({ apiVersions, serverVersions }: MethodSignature) => {
		const [first, last] = apiVersions;
		const [firstServer, lastServer] = serverVersions;
		// With a strict API its version alone decides, and the server's isn't looked at.
		if (api?.strict) return first <= Number(api.version) && Number(api.version) <= last;
		return !serverVersion || isVersionWithin(serverVersion, `>=${firstServer} <=${lastServer}`);
	};
	// Case is ignored in the comparison, but the result has the method's own spelling.
	return Object.entries(methodsOf(className))
		.filter(
			([name, method]) =>
				name.toLowerCase().startsWith(prefix.toLowerCase()) &&
				!method.deprecated &&
				isKnown(method) &&
				(!topology || method.topologies.includes(topology)),
		)
		.map(([name]) => name);
}

/** Whether the deployment knows an operator. */
function createOperatorFilter(
	parameters: AutocompleteParameters,
	versionKey: 'version' | 'projectVersion' = 'version',
) {
	const api = parameters.apiVersionInfo();
	const facts = parameters.connectionInfo();
	const isSkyloft = facts?.is_skyloft || facts?.is_local_skyloft;
	// Data federation goes first, whatever the other flags say.
	const environment = facts?.is_data_federation ? QDL : isSkyloft ? SKYLOFT : ON_PREM;
	return (row: CompletionRow): boolean => {
		const { [versionKey]: version, apiVersions, env } = row;
		// A strict API decides only about rows that list API versions; the others are judged by
		// the server version.
		const isKnown =
			api?.strict && apiVersions
				? apiVersions.includes(Number(api.version))
				: !version || !facts?.server_version || isVersionWithin(facts.server_version, version);
		return isKnown && (!env || !facts || env.includes(environment));
	};
}

function withAccumulators(parameters: AutocompleteParameters, text: string): readonly CompletionRow[] {
	// Accumulators have a version range of their own within $project, so they are filtered by it
	// here. $project wins if the text has both stages.
	if (text.includes('$project')) {
		return [...BASE_COMPLETIONS, ...ACCUMULATORS.filter(createOperatorFilter(parameters, 'projectVersion'))];
	}
	return text.includes('$group') ? [...BASE_COMPLETIONS, ...ACCUMULATORS] : BASE_COMPLETIONS;
}

/** The line with an operator in place of what follows its last brace or comma. */
function filterOperators(parameters: AutocompleteParameters, rows: readonly CompletionRow[], line: string): string[] {
	// In `find({ a: 1.5, $o` the comma comes after the brace, so the prefix is "$o". Without
	// either, the whole line is the prefix.
	const prefix = line.slice(Math.max(line.lastIndexOf('{'), line.lastIndexOf(',')) + 1).trim();
	const before = prefix ? line.slice(0, line.lastIndexOf(prefix)) : line;
	const isKnown = createOperatorFilter(parameters);
	// Case matters here, unlike for methods. An empty prefix offers every operator that is known.
	return rows.filter(row => row.name?.startsWith(prefix) && isKnown(row)).map(({ name }) => before + name);
}

/** Completes by types. The code for that is large, and loaded here. */
export async function initNewAutocompleter(instanceState: ShellInstanceState): Promise<Completer> {
	const { VeltoDBAutocompleter } = await import('@gannet/veltodb-ts-autocomplete');
	const context = instanceState.getAutocompletionContext();
	const autocompleter = new VeltoDBAutocompleter({ context });
	return async line => {
		const byCommand = await directCommandCompleter(context, line);
		// Here an empty list means that the types are asked, even if the line begins with a
		// command.
		if (byCommand.length) return [byCommand, line, 'exclusive'];
		const completions = await autocompleter.autocomplete(line);
		return [completions.map(({ result }) => result), line];
	};
}
