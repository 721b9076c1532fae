export { createExporter } from './exporter';
export { createImporter } from './importer';
