import { type CollectionInfo, FakeDataService } from '@gannet/data-service-types';
import { showConfirmationsWith } from '@gannet/gannet-components/test';
import { createNoopLogger } from '@gannet/gannet-logging';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { expect, onTestFinished, test } from 'vitest';
import { initialGeneration } from './generation';
import { fetchValidation, initialValidation, saveValidation } from './rules';
import { initialSamples } from './sample-documents';
import { validationStore } from './store';

test('rules that change again while the user is asked about them are asked about again', async () => {
	const orders: Pick<CollectionInfo, 'validation'> = { validation: { validator: { a: 0 } } };
	const dataService = new FakeDataService({ shop: { orders } });
	const saved: unknown[] = [];
	dataService.answers.updateCollection = async (_ns, rules) => {
		saved.push(rules);
		return {};
	};
	const { dispatch, getState } = validationStore.activate(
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
	).store;
	let questions = 0;
	const stopAsking = showConfirmationsWith(question => {
		if (!question) return;
		questions++;
		if (questions < 3) orders.validation = { validator: { a: 10 + questions } };
		question.answer(true);
	});
	onTestFinished(stopAsking);

	await dispatch(fetchValidation());
	dispatch({ type: 'gannet-schema-validation/validation/ValidationLevelChanged', validationLevel: 'off' });
	orders.validation = { validator: { a: 10 } };
	await dispatch(saveValidation());
	expect(questions).toBe(3);
	expect(saved).toEqual([{ validator: { a: 0 }, validationAction: 'error', validationLevel: 'off' }]);
	expect(getState().validation.error).toBeUndefined();
});
