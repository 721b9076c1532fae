// biome-ignore lint/suspicious/noExplicitAny: what stands in a document is its reader's to know
export type Document = Record<string, any>;
