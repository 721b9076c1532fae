export { ColorCircle } from './color-circle';
export { defaultConnectionColorCode, useConnectionColorPalette } from './connection-colors';
export { ConnectionFormModal } from './connection-form-modal';
