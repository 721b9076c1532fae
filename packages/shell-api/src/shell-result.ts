/** Where the documents of a result came from. */
export interface ResultSource {
	namespace: { db: string; collection: string };
}

/** What a line of shell code yields, ready to be shown. */
export interface ShellResult {
	/** By this the console chooses how to show it: the class of a shell object, or the kind of a result. */
	type: string | null;
	rawValue: unknown;
	/** What is to be shown. */
	printable: unknown;
	/** Only for objects that come from a collection. */
	source?: ResultSource;
}
