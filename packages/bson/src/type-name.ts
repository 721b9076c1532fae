/** The class of one of the language's own values. Unlike `instanceof`, it also tells values of another realm, such as a shell's. */
export const typeName = (value: unknown): string => Object.prototype.toString.call(value).slice(8, -1);
