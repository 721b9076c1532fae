export type ConnectionFormTab = 'general' | 'authentication' | 'tls' | 'proxy' | 'csfle';

/** What is wrong with the connection. Without a field, it is no single one's fault. */
export interface ConnectionFormError {
	fieldTab?: ConnectionFormTab;
	fieldName?: string;
	/** Tells the hosts apart. */
	fieldIndex?: number;
	message: string;
}

/** What the user should know, but may want all the same. */
export interface ConnectionFormWarning {
	message: string;
}

export const errorsByFieldTab = (errors: ConnectionFormError[], tab: ConnectionFormTab): ConnectionFormError[] =>
	errors.filter(({ fieldTab }) => fieldTab === tab);

export const errorMessageByFieldName = (errors: ConnectionFormError[], fieldName: string): string | undefined =>
	errors.find(error => error.fieldName === fieldName)?.message;

export const fieldHasError = (errors: ConnectionFormError[], fieldName: string): boolean =>
	Boolean(errorMessageByFieldName(errors, fieldName));

export const errorMessageByFieldIndex = (
	errors: ConnectionFormError[],
	fieldName: string,
	fieldIndex: number,
): string | undefined =>
	errors.find(error => error.fieldName === fieldName && error.fieldIndex === fieldIndex)?.message;
