/*
 * Looks for one document that matches the edited rules and one that doesn't, and keeps the
 * progress of both searches. `fetchSampleDocuments` starts the two side by side under one request
 * number, and each reports its own success or failure. `reduceSamples` takes only answers with the
 * number of the current request, so clearing or restarting makes earlier ones void.
 */
import type { Document } from '@gannet/bson';
import type { ValidationAction } from './actions';
import type { ValidationThunk } from './store';
import { readValidator } from './validator-text';

export type DocumentState = 'initial' | 'loading' | 'success' | 'error';

/** A document that keeps the rules in the editor, and one that breaks them. */
export interface SampleDocuments {
	/** Answers to earlier requests don't count. */
	readonly request?: number;
	readonly validDocumentState: DocumentState;
	/**
	 * Stays undefined after a success when no document in the sample matched.
	 */
	readonly validDocument?: Document;
	/** Why nobody knows whether there is one. */
	readonly validDocumentError?: Error;
	readonly invalidDocumentState: DocumentState;
	readonly invalidDocument?: Document;
	readonly invalidDocumentError?: Error;
}

/**
 * Has no `request`, so answers still on their way after a reset match nothing and are dropped.
 */
export const initialSamples: SampleDocuments = { validDocumentState: 'initial', invalidDocumentState: 'initial' };

export function reduceSamples(samples: SampleDocuments, action: ValidationAction): SampleDocuments {
	if ('request' in action && action.type !== 'validation/namespace/FETCHING_SAMPLE_DOCUMENTS') {
		// If request 1 is running and request 2 starts, the state holds 2 and an answer with 1
		// leaves it untouched.
		if (action.request !== samples.request) return samples;
	}
	switch (action.type) {
		case 'validation/namespace/FETCHING_SAMPLE_DOCUMENTS':
			// Built without the old state, so earlier documents and errors disappear.
			return { request: action.request, validDocumentState: 'loading', invalidDocumentState: 'loading' };
		case 'validation/namespace/FETCHED_VALID_DOCUMENT':
			return { ...samples, validDocumentState: 'success', validDocument: action.document };
		case 'validation/namespace/FETCHED_INVALID_DOCUMENT':
			return { ...samples, invalidDocumentState: 'success', invalidDocument: action.document };
		case 'validation/namespace/FETCHING_VALID_DOCUMENT_FAILED':
			return { ...samples, validDocumentState: 'error', validDocumentError: action.error };
		case 'validation/namespace/FETCHING_INVALID_DOCUMENT_FAILED':
			return { ...samples, invalidDocumentState: 'error', invalidDocumentError: action.error };
		case 'validation/namespace/CLEAR_SAMPLE_DOCUMENTS':
		case 'schema-validation/rules-generation/generationFinished':
		case 'gannet-schema-validation/validation/ValidationCanceled':
			return initialSamples;
		default:
			return samples;
	}
}

/** Documents among which the two are looked for. */
const sampleSize = 10_000;

/**
 * Shared by all stores on the page and only ever increased, so no number is used twice.
 */
let lastRequest = 0;

export const fetchSampleDocuments =
	(): ValidationThunk =>
	(dispatch, getState, { dataService }) => {
		const { namespace, validation } = getState();
		const request = ++lastRequest;
		dispatch({ type: 'validation/namespace/FETCHING_SAMPLE_DOCUMENTS', request });
		const read = readValidator(validation.validator);
		const findDocument = async ($match: Document, kind: 'VALID' | 'INVALID') => {
			try {
				// Thrown inside the `try`, so that rules that can't be read show up as a failure
				// of both searches, without a call to the server.
				if ('error' in read) throw read.error;
				// Samples before it matches, so the cost stays bounded in large collections. In
				// one with more than 10,000 documents, finding nothing doesn't prove that there is
				// none.
				const pipeline = [{ $sample: { size: sampleSize } }, { $match }, { $limit: 1 }];
				// Keeps numbers and regular expressions in their BSON types instead of turning
				// them into JavaScript values.
				const options = { allowDiskUse: true, promoteValues: false, bsonRegExp: true };
				const [document] = await dataService.aggregate(namespace, pipeline, options);
				dispatch({ type: `validation/namespace/FETCHED_${kind}_DOCUMENT`, request, document });
			} catch (error) {
				const type = `validation/namespace/FETCHING_${kind}_DOCUMENT_FAILED` as const;
				dispatch({ type, request, error: error as Error });
			}
		};
		// The empty document only fills the gap: with an error in `read`, `findDocument` throws
		// before it uses it.
		const validator = 'validator' in read ? read.validator : {};
		void findDocument(validator, 'VALID');
		// `$nor` with a single entry negates it: for `{ a: { $gt: 5 } }` it finds documents where
		// `a` isn't greater than 5, including those without `a`.
		void findDocument({ $nor: [validator] }, 'INVALID');
	};
