/** A name for a file, made of names that the user or a server has given: "cache:users" and "nul.users" are none on Windows. */
export const toFileName = (name: string): string =>
	name.replace(/[<>:"/\\|?*\p{Cc}]/gu, '_').replace(/^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i, '$&_');
