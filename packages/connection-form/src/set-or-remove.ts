import omit from 'lodash/omit';

/** The record with another field, or without the field when its value is empty. */
export const setOrRemove = <T extends object>(record: T | undefined, name: string, value: unknown): T =>
	(value ? { ...record, [name]: value } : omit(record, name)) as T;
