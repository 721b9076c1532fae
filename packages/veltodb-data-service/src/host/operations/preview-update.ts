import { type Document, deserialize } from '@gannet/bson';
import { VeltoExpiredSessionError } from '@gannet/driver';
import type { ClientSession, FindOptions } from '@gannet/driver/host';
import { runCancellable } from '../cancellable';
import type { OperationTable, RawOption } from '../operation';

const exact = { promoteValues: false, enableUtf8Validation: false };

/** Updates a few documents in a transaction, which is then given up. */
export const previewUpdate: OperationTable['previewUpdate'] = {
	logId: 1_001_000_266,
	async run(service, ns, filter, update, options = {}) {
		const { abortSignal = new AbortController().signal, sample = 10, timeout = 1000, collation } = options;
		const collection = service.collection(ns);
		const deadline = performance.now() + timeout;
		const timeLeft = () => ({ maxTimeMS: Math.max(1, Math.round(deadline - performance.now())) });

		async function preview(session: ClientSession) {
			const read = (filter: Document, options?: FindOptions) => {
				const sorted = { sort: { _id: 1 }, raw: true, session, ...timeLeft(), ...options };
				return collection.find<Uint8Array>(filter, sorted).toArray();
			};
			const before = await read(filter, { limit: sample, collation: collation as FindOptions['collation'] });
			const _id = { $in: before.map(bytes => deserialize(bytes, exact)._id) };
			await collection.updateMany({ _id }, update, { session, ...timeLeft() });
			const after = await read({ _id });
			await session.abortTransaction();

			const give = (bytes: Uint8Array) => ((options as RawOption).raw ? bytes : deserialize(bytes, exact));
			return { changes: before.map((bytes, index) => ({ before: give(bytes), after: give(after[index]) })) };
		}

		return runCancellable(service, abortSignal, async session => {
			try {
				return await (session as ClientSession).withTransaction(preview, timeLeft());
			} catch (error) {
				const isOver =
					error instanceof VeltoExpiredSessionError || (error as Document).codeName === 'NoSuchTransaction';
				if (isOver) return { changes: [] };
				throw error;
			}
		});
	},
};
