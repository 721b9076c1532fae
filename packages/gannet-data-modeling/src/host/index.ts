export { diagramLayout } from './diagram-layout';
