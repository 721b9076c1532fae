export { type DiagramLayout, diagramLayoutName, type LayoutNode } from './diagram-layout';
