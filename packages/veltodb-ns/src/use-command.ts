/** What makes a shell use a database. A name that the shell could take for more than a name is put in quotes. */
export const getUseCommand = (database: string): string =>
	/^[\p{ID_Continue}$][\p{ID_Continue}$-]*$/u.test(database) ? `use ${database}` : `use(${JSON.stringify(database)})`;
