import { translator } from '@gannet/shell-messages';
import { addHiddenDataProperty, asPrintable, shellApiType } from './markers';

/** The keys of the texts. */
export interface HelpSpec {
	help: string;
	docs: string;
	attr?: readonly { name?: string; description: string }[];
}

/** What the shell says about a class, a method or a value's constructor. Texts that are missing are left out. */
export class Help {
	readonly help?: string;
	/** A page with more. */
	readonly docs?: string;
	readonly attr: { name?: string; description: string }[];

	constructor({ help, docs, attr = [] }: HelpSpec, translate = (key: string) => translator.translateApiHelp(key)) {
		this.help = translate(help);
		this.docs = translate(docs);
		this.attr = attr.flatMap(({ name, description: key }) => {
			const description = translate(key);
			return description ? [{ name, description }] : [];
		});
	}

	get [shellApiType](): string {
		return 'Help';
	}

	[asPrintable](): unknown {
		return { ...this };
	}
}

/** A function that gives the help, and is shown as the help also where nobody calls it. */
export function makeHelp(spec: HelpSpec): () => Help {
	const record = new Help(spec);
	const help = addHiddenDataProperty(() => record, shellApiType, 'Help');
	return addHiddenDataProperty(help, asPrintable, () => record[asPrintable]());
}
