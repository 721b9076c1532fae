import { VeltoshInternalError } from '@gannet/shell-errors';
import { type Catalogue, englishTexts } from './catalogue';

const catalogues = new Map<string, Catalogue>([
	['en_US', englishTexts],
	['de_DE', englishTexts],
]);

/** Finds texts by their keys, such as "cli-repl.args.usage". */
export class Translator {
	constructor(private catalogue: Catalogue = englishTexts) {}

	setLocale(locale: string): void {
		this.catalogue = catalogues.get(locale) ?? englishTexts;
	}

	find(key: string): string | Catalogue | undefined {
		let entry: string | Catalogue | undefined = this.catalogue;
		for (const name of key.split('.')) {
			if (typeof entry !== 'object' || !Object.hasOwn(entry, name)) return undefined;
			entry = entry[name];
		}
		return entry;
	}

	/** For the texts that the program itself relies on: a missing one is a fault. */
	__(key: string): string {
		const entry = this.find(key);
		if (entry === undefined) throw new VeltoshInternalError(`Could not translate key ${JSON.stringify(key)}`);
		return entry as string;
	}

	/** For help, which does without the texts that are missing. A group gives all that it says. */
	translateApiHelp(key: string): string | undefined {
		const entry = this.find(key);
		if (typeof entry !== 'object') return entry || undefined;
		return ['description', 'link', 'example', 'returns'].map(name => entry[name] ?? '').join('\n\n');
	}
}

/** The one that the whole shell shares. */
export const translator = new Translator();
export const __ = (key: string): string => translator.__(key);
