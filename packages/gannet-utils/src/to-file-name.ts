/** A name for a file, made of names that the user or a server has given: "cache:users" is none on Windows. */
export const toFileName = (name: string): string => name.replace(/[<>:"/\\|?*]/g, '_');
