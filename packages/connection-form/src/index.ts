export { defaultConnectionString } from './form-state';
export { prepareConnectionOptionsForConnect } from './prepare-connection-options';
