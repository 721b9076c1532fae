/*
 * Applies a collection's validator to a document before it is written. `checkValidity` decides by
 * level and action whether a mismatch matters, and only then has `explain` search for the
 * condition to report.
 */
import type { Document } from '@gannet/bson';
import { CommandError } from '../errors';
import { compileFilter, type Predicate } from '../query/filter';
import { compileSchema } from '../query/schema';

/**
 * Keyed by the validator object itself: one changed in place would keep its old predicate, so a
 * new rule needs a new object.
 */
const compiled = new WeakMap<Document, Predicate>();

function matches(validator: Document, document: Document): boolean {
	let predicate = compiled.get(validator);
	if (!predicate) {
		predicate = compileFilter(validator, { variables: {} });
		compiled.set(validator, predicate);
	}
	return predicate(document);
}

/** Refuses a document that breaks the collection's rules, unless it replaces one that broke them already and may. */
export function checkValidity(options: Document, document: Document, before?: Document) {
	const { validator, validationLevel = 'strict', validationAction = 'error' } = options;
	if (!validator || validationLevel === 'off' || validationAction === 'warn' || matches(validator, document)) return;
	// An insert has no `before`, so the moderate level treats it like the strict one.
	if (validationLevel === 'moderate' && before && !matches(validator, before)) return;
	throw new CommandError('DocumentValidationFailure', 'Document failed validation', {
		errInfo: { failingDocumentId: document._id, details: explain(validator, document) },
	});
}

function explain(validator: Document, document: Document): Document {
	// Tests each top-level condition alone and takes the first that fails: `{ a: 1, b: 2 }`
	// against `{ a: 1, b: 3 }` reports `b`.
	const [operator = '', argument] =
		Object.entries(validator).find(([name, value]) => !matches({ [name]: value }, document)) ?? [];
	if (operator === '$jsonSchema') {
		const { title, description } = argument;
		return { operatorName: operator, title, description, schemaRulesNotSatisfied: compileSchema(argument)(document) };
	}
	if (operator.startsWith('$'))
		return { operatorName: operator, specifiedAs: { [operator]: argument }, reason: 'expression did not match' };
	return {
		operatorName: '$eq',
		specifiedAs: { [operator]: argument },
		reason: 'comparison failed',
		consideredValue: document[operator],
	};
}
