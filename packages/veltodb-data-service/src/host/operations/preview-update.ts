import { type Document, deserialize, idInOrder, serialize, toHex } from '@gannet/bson';
import { VELTODB_ERROR_CODES, VeltoError, VeltoExpiredSessionError } from '@gannet/driver';
import type { ClientSession, FindOptions, UpdateOptions } from '@gannet/driver/host';
import { runCancellable } from '../cancellable';
import type { OperationTable, RawOption } from '../operation';

const exact = { promoteValues: false, enableUtf8Validation: false };

/** Updates a few documents in a transaction, which is then given up. */
export const previewUpdate: OperationTable['previewUpdate'] = {
	logId: 1_001_000_266,
	async run(service, ns, filter, update, options = {}) {
		const { abortSignal = new AbortController().signal, sample = 10, timeout = 1000, hint } = options;
		const collation = options.collation as UpdateOptions['collation'];
		const collection = service.collection(ns);
		const deadline = performance.now() + timeout;
		const timeLeft = () => ({ maxTimeMS: Math.max(1, Math.round(deadline - performance.now())) });

		async function preview(session: ClientSession) {
			const read = (filter: Document, options?: FindOptions) => {
				const sorted = { sort: { _id: 1 }, raw: true, session, ...timeLeft(), ...options };
				return collection.find<Uint8Array>(filter, sorted).toArray();
			};
			const before = await read(filter, { limit: sample, collation, hint });
			const chosen = { _id: { $in: before.map(readId) } };
			// The filter goes along, since it tells which item of a list a `$` in the update stands for.
			await collection.updateMany({ $and: [chosen, filter] }, update, { collation, session, ...timeLeft() });
			// The documents are matched by their ids: with another collation they may come in another order.
			const after = new Map((await read(chosen)).map(bytes => [keyOf(bytes), bytes]));
			await session.abortTransaction();

			const give = (bytes: Uint8Array) => ((options as RawOption).raw ? bytes : deserialize(bytes, exact));
			return {
				changes: before.map(bytes => ({ before: give(bytes), after: give(after.get(keyOf(bytes)) as Uint8Array) })),
			};
		}

		return runCancellable(service, abortSignal, async session => {
			if (!session) return { changes: [], untried: 'unsupported' };
			try {
				return await session.withTransaction(preview, timeLeft());
			} catch (error) {
				const isOver =
					error instanceof VeltoExpiredSessionError || (error as Document).codeName === 'NoSuchTransaction';
				if (isOver) return { changes: [] };
				if (isOutOfTime(error)) return { changes: [], untried: 'timeout' };
				if (lacksTransactions(error as Document)) return { changes: [], untried: 'unsupported' };
				throw error;
			}
		});
	},
};

const readId = (bytes: Uint8Array) => idInOrder(deserialize(bytes, exact)._id);
const keyOf = (bytes: Uint8Array) => toHex(serialize({ _id: readId(bytes) }));

const notSupportedInTransaction = 263;

/** Some servers know no transactions, and some collections, such as capped ones, can't be changed in one. */
const lacksTransactions = ({ code, message }: Document): boolean =>
	code === VELTODB_ERROR_CODES.CommandNotFound ||
	code === notSupportedInTransaction ||
	(code === VELTODB_ERROR_CODES.IllegalOperation && /transaction/i.test(message));

/** Whether the time was over. A transaction that could be tried again has been, for as long as there was time. */
const isOutOfTime = (error: unknown) =>
	error instanceof VeltoError &&
	(error.code === VELTODB_ERROR_CODES.MaxTimeMSExpired || error.hasErrorLabel('TransientTransactionError'));
