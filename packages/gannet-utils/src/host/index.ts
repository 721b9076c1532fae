export { callInBackground, loadKoffi } from './load-koffi';
export { readNamedFile } from './read-named-file';
