export { ExportPlugin } from './export';
export { ImportPlugin } from './import';
