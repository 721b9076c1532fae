/** The last part of a path of any system. */
export const getBaseName = (path: string): string => path.split(/[\\/]/).at(-1) ?? path;

/** Such as "1 document" and "2 documents". */
export const countOf = (count: number, noun: string): string => `${count} ${noun}${count === 1 ? '' : 's'}`;
