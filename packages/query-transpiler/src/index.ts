/*
 * Maps the name of an output language to a function that imports its module, and builds a
 * transpiler from that module on request. Since the imports are dynamic, a language is loaded when
 * it is first asked for. The type of the names and the list of them both come from the same table,
 * so they can't drift apart.
 */
import type { Language } from './languages/language';
import { Transpiler } from './transpiler';

export * from './errors';
export type { ExportMode } from './languages/language';
export { compileObject } from './object';
export { getTree } from './syntax/parser';
export type { DriverQuery, Transpiler } from './transpiler';

const languages = {
	java: async () => (await import('./languages/java')).java,
	python: async () => (await import('./languages/python')).python,
	csharp: async () => (await import('./languages/csharp')).csharp,
	javascript: async () => (await import('./languages/javascript')).javascript,
	ruby: async () => (await import('./languages/ruby')).ruby,
	go: async () => (await import('./languages/go')).go,
	rust: async () => (await import('./languages/rust')).rust,
	php: async () => (await import('./languages/php')).php,
} satisfies Record<string, () => Promise<Language>>;

export type OutputLanguage = keyof typeof languages;

export const outputLanguages = Object.keys(languages) as OutputLanguage[];

export const loadTranspiler = async (language: OutputLanguage): Promise<Transpiler> =>
	new Transpiler(await languages[language]());
