export { IframeInterpreterEnvironment } from './iframe-interpreter-environment';
export { IframeRuntime } from './iframe-runtime';
