export {
	defaultConnectionString,
	getAuthMechanismProperties,
	getConnectionStringPassword,
	getConnectionStringUsername,
	tryParseConnectionString,
} from './connection-string-parts';
export type { ConnectionFormFieldUpdate } from './field-updates';
export {
	type ConnectionFormError,
	type ConnectionFormTab,
	type ConnectionFormWarning,
	errorMessageByFieldIndex,
	errorMessageByFieldName,
	errorsByFieldTab,
	fieldHasError,
} from './form-errors';
export {
	type ConnectionFormAction,
	type ConnectionFormState,
	connectionFormReducer,
	getInitialConnectionFormState,
} from './form-state';
export { parseEncryptedFieldConfigText } from './in-use-encryption';
export type { PersonalizationOptions } from './personalization';
export { prepareConnectionOptionsForConnect } from './prepare-connection-options';
export { validateConnectionOptions } from './validation';
