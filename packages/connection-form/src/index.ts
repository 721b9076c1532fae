export { defaultConnectionString } from './connection-string-parts';
export type { ConnectionFormFieldUpdate } from './field-updates';
export { connectionFormReducer, getInitialConnectionFormState } from './form-state';
export { parseEncryptedFieldConfigText } from './in-use-encryption';
export { prepareConnectionOptionsForConnect } from './prepare-connection-options';
export { validateConnectionOptions } from './validation';
