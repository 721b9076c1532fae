/** Names with control characters would break the line that they complete. */
export const isPrintableName = (name: string): boolean => !/\p{Cc}/u.test(name);

export const startsWithIgnoringCase = (name: string, prefix: string): boolean =>
	name.toLowerCase().startsWith(prefix.toLowerCase());
