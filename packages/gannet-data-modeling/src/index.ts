export { type DiagramLayout, diagramLayoutName } from './diagram-layout';
