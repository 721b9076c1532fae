export { overflowShadow } from './tokens/overflow-shadow';
export * from './tokens/tokens';
