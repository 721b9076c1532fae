import createDebug from 'debug';
import ts from 'typescript-5';
import { findOpenText } from './infer-collection-name';

export interface TSCompletion {
	/** What the code would become. */
	result: string;
	name: string;
	/** Such as "property" or "method". */
	kind: string;
}

/** Says whether a completion is offered for the word that is being typed. */
export type CompletionFilter = (completion: { trigger: string; kind: string; name: string }) => boolean;

/** Serves files that weren't given with `updateCode`. */
export type FallbackServiceHost = Pick<ts.LanguageServiceHost, 'fileExists' | 'readFile'> &
	Partial<Pick<ts.LanguageServiceHost, 'readDirectory' | 'getDirectories' | 'directoryExists'>>;

interface Options {
	filter?: CompletionFilter;
	fallbackServiceHost?: FallbackServiceHost;
}

const ownPackage = '@veltodb-js/veltodb-ts-autocomplete/package.json';
const mainFile = '/main.ts';

/** The name by which a file is kept: packages are found wherever the language service looks for them. */
export function relativeNodePath(path: string): string {
	const parts = path.split('/node_modules/');
	return parts.length === 1 && path.endsWith('package.json') ? ownPackage : (parts.at(-1) as string);
}

const settings: ts.CompilerOptions = {
	target: ts.ScriptTarget.ES2022,
	allowJs: true,
	module: ts.ModuleKind.NodeNext,
	moduleResolution: ts.ModuleResolutionKind.NodeNext,
	types: [],
	lib: ['lib.es2023.d.ts'],
	allowImportingTsExtensions: true,
	noEmit: true,
};

/** Completes code by the types of what it names. All files are in memory. */
export class TSAutocompleter {
	readonly #files = new Map<string, { text: string; version: number }>();
	readonly #service: ts.LanguageService;
	readonly #filter: CompletionFilter;

	constructor({ filter = () => true, fallbackServiceHost }: Options = {}) {
		this.#filter = filter;
		this.#service = ts.createLanguageService(this.#createHost(fallbackServiceHost), ts.createDocumentRegistry());
	}

	/** Files whose text stays the same needn't be read again. */
	updateCode(files: Record<string, string>): void {
		for (const [name, text] of Object.entries(files)) {
			const known = this.#files.get(name);
			if (known?.text !== text) this.#files.set(name, { text, version: (known?.version ?? 0) + 1 });
		}
	}

	listFiles(): string[] {
		return [...this.#files.keys()];
	}

	/** What the end of the code could go on with. */
	autocomplete(code: string): TSCompletion[] {
		this.updateCode({ [mainFile]: code });
		const answer = this.#service.getCompletionsAtPosition(mainFile, code.length, { allowIncompleteCompletions: true });
		const openText = findOpenText(code);
		const quote = openText?.getText()[0];
		const trigger = openText?.text ?? /[\p{ID_Continue}$]*$/u.exec(code)?.[0] ?? '';
		const before = code.slice(0, openText ? openText.getStart() + 1 : code.length - trigger.length);
		/** In a text, a name must neither end it nor begin an expression. */
		const isSpecial = (sign: string) => sign === '\\' || sign === quote || (quote === '`' && sign === '$');
		const write = (name: string) =>
			quote ? name.replace(/[\\"'`$]/g, sign => (isSpecial(sign) ? `\\${sign}` : sign)) : name;
		return (answer?.entries ?? [])
			.filter(({ kind, name }) => this.#filter({ trigger, kind, name }))
			.map(({ name, kind }) => ({ result: before + write(name), name, kind }));
	}

	#createHost(fallback?: FallbackServiceHost): ts.LanguageServiceHost {
		const find = (path: string) => this.#files.get(relativeNodePath(path));
		const readFile = (path: string) => find(path)?.text ?? fallback?.readFile(path);
		const debug = createDebug('ts-autocomplete');
		return {
			getScriptFileNames: () => this.listFiles(),
			getScriptVersion: path => String(find(path)?.version ?? 1),
			getScriptSnapshot(path) {
				const text = readFile(path);
				return text === undefined ? undefined : ts.ScriptSnapshot.fromString(text);
			},
			fileExists: path => find(path) !== undefined || (fallback?.fileExists(path) ?? false),
			readFile,
			readDirectory: (...args) => fallback?.readDirectory?.(...args) ?? [],
			getDirectories: path => fallback?.getDirectories?.(path) ?? [],
			directoryExists: path => fallback?.directoryExists?.(path) ?? true,
			getCurrentDirectory: () => '/',
			getCompilationSettings: () => settings,
			getDefaultLibFileName: ts.getDefaultLibFilePath,
			log: debug.extend('log'),
			trace: debug.extend('trace'),
			error: debug.extend('error'),
		};
	}
}
