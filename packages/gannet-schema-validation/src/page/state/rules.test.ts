/*
 * Runs the thunks of the rules against a real store and a fake data service, to check what happens
 * when the rules change elsewhere or answers arrive out of order. `open` builds both around one
 * collection, and each test then swaps or holds answers of the service before it dispatches. The
 * tests look at what was sent to the server and at what the state shows afterwards.
 */
import type { Document } from '@gannet/bson';
import { type CollectionInfo, FakeDataService } from '@gannet/data-service-types';
import { showConfirmationsWith } from '@gannet/gannet-components/test';
import { createNoopLogger } from '@gannet/gannet-logging';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { expect, onTestFinished, test } from 'vitest';
import { initialGeneration } from './generation';
import { fetchValidation, initialValidation, saveValidation } from './rules';
import { initialSamples } from './sample-documents';
import { validationStore } from './store';

function open(validator: Document) {
	// The same object goes to the data service and back to the test, so that assigning
	// `orders.validation` later plays a change made by someone else.
	const orders: Pick<CollectionInfo, 'validation'> = { validation: { validator } };
	const dataService = new FakeDataService({ shop: { orders } });
	const { store } = validationStore.activate(
		{
			namespace: 'shop.orders',
			serverVersion: '7.0.0',
			validation: initialValidation,
			rulesGeneration: initialGeneration,
			sampleDocuments: initialSamples,
			isZeroState: true,
			isLoaded: false,
			editMode: {
				collectionTimeSeries: false,
				collectionReadOnly: false,
				writeStateStoreReadOnly: false,
				writeStateDescription: '',
				oldServerReadOnly: false,
				isEditingEnabledByUser: true,
			},
		},
		{
			dataService,
			schemaSampler: {} as never,
			logger: createNoopLogger(),
			preferences: new ReadOnlyPreferenceAccess(),
			track: () => {},
			openToast: () => {},
			signal: new AbortController().signal,
			current: { reads: 0 },
		},
	);
	return { ...store, orders, dataService };
}

test('rules that change again while the user is asked about them are asked about again', async () => {
	const { dispatch, getState, orders, dataService } = open({ a: 0 });
	const saved: unknown[] = [];
	dataService.answers.updateCollection = async (_ns, rules) => {
		saved.push(rules);
		return {};
	};
	let questions = 0;
	const stopAsking = showConfirmationsWith(question => {
		if (!question) return;
		questions++;
		// The first two questions change the stored rules to 11 and then 12 before they are
		// answered, so each yes is for rules that are already gone. The third leaves 12 in place,
		// which ends the asking.
		if (questions < 3) orders.validation = { validator: { a: 10 + questions } };
		question.answer(true);
	});
	onTestFinished(stopAsking);

	await dispatch(fetchValidation());
	// Only the level differs from now on, yet that is enough to freeze `validationBeforeEdit` at
	// the rules with `a: 0`.
	dispatch({ type: 'gannet-schema-validation/validation/ValidationLevelChanged', validationLevel: 'off' });
	orders.validation = { validator: { a: 10 } };
	await dispatch(saveValidation());
	expect(questions).toBe(3);
	// The validator is sent along because the text with 0 differs from the stored one with 12.
	expect(saved).toEqual([{ validator: { a: 0 }, validationAction: 'error', validationLevel: 'off' }]);
	expect(getState().validation.error).toBeUndefined();
});

test('an older answer replaces no newer rules', async () => {
	const { dispatch, getState, dataService } = open({ a: 'new' });
	const { collectionInfo } = dataService.answers;
	// Calls the function taken out above; going through `dataService.answers` here would call
	// itself without end.
	dataService.answers.collectionInfo = async (...args) =>
		({ ...(await collectionInfo?.(...args)), validation: { validator: { a: 'old' } } }) as CollectionInfo;
	const late = dataService.hold('collectionInfo');
	const older = dispatch(fetchValidation());
	dataService.answers.collectionInfo = collectionInfo;
	await dispatch(fetchValidation());
	late.release();
	// This read has number 1 while the counter stands at 2, so its answer is returned but not
	// dispatched.
	await older;
	expect(getState().validation.validator).toContain('new');
});
