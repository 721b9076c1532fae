export { loadKoffi } from './load-koffi';
export { readNamedFile } from './read-named-file';
