export { exporterName } from './exporter';
export { importerName } from './importer';
