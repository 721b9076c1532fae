/** For Babel, which wants Node's module of this name also where there are no files. Bundlers put this in its place. */
export const resolve = (...parts: string[]): string => parts.findLast(part => part.startsWith('/')) ?? '/';
export const dirname = (path: string): string => path.slice(0, path.lastIndexOf('/')) || '/';
export const basename = (path: string): string => path.slice(path.lastIndexOf('/') + 1);
export const extname = (path: string): string => /\.[^./]+$/.exec(path)?.[0] ?? '';
