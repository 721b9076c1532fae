import type { Document } from '@gannet/bson';
import { makerPage } from '@gannet/gannet-build-settings';
import { VeltoshRuntimeError } from '@gannet/shell-errors';
import { HIDDEN_COMMANDS } from '@gannet/shell-history';
import { Bulk } from '../bulk';
import type { ChangeStreamCursor } from '../change-stream-cursor';
import { assertArgsDefinedType } from '../helpers/arguments';
import { isFlag, readFlag } from '../helpers/driver-options';
import { hasCodeName, invalidArgument } from '../helpers/errors';
import { processMapReduceOptions } from '../helpers/options';
import { watch } from '../helpers/watch';
import { PlanCache } from '../plan-cache';
import type { Collection } from './collection';
import { CollectionIndexes } from './collection-indexes';

/** Looks after a collection as a whole. */
export abstract class CollectionAdministration extends CollectionIndexes {
	/** What the server knows of the collection; nothing when there is none. */
	async _findInfo(): Promise<Document | undefined> {
		const [database, name] = this._ns;
		const [info] = await this._provider.listCollections(database, { name }, await this._database._baseOptions());
		return info;
	}

	async renameCollection(newName: string, dropTarget?: boolean): Promise<Document> {
		assertArgsDefinedType([newName], ['string'], 'Collection.renameCollection');
		this._emitCollectionApiCall('renameCollection', { newName, dropTarget });
		const replaces = readFlag('dropTarget', dropTarget) ?? false;
		const options = { ...(await this._database._baseOptions()), dropTarget: replaces };
		try {
			await this._provider.renameCollection(...this._ns, newName, options);
			return { ok: 1 };
		} catch (error) {
			const { name, errmsg, code, codeName } = error as Document;
			if (name !== 'VeltoError') throw error;
			return { ok: 0, errmsg, code, codeName };
		}
	}

	async isCapped(): Promise<boolean> {
		this._emitCollectionApiCall('isCapped');
		const [info] = await this._database._listCollections({ name: this._name }, { nameOnly: false });
		if (!info) throw new VeltoshRuntimeError(`collection ${this._fullName} not found`);
		return Boolean(info.options?.capped);
	}

	async compactStructuredEncryptionData(): Promise<Document> {
		if (!this._velto._fleOptions) {
			throw invalidArgument(
				'The "compactStructuredEncryptionData" command requires Velto instance configured with auto encryption.',
			);
		}
		this._emitCollectionApiCall('compactStructuredEncryptionData');
		return this._database._runCommand({ compactStructuredEncryptionData: this._name });
	}

	async convertToCapped(size: number): Promise<Document> {
		this._emitCollectionApiCall('convertToCapped', { size });
		return this._database._runCommand({ convertToCapped: this._name, size });
	}

	/** False when there was no such collection. */
	async drop(options?: Document | null): Promise<boolean> {
		this._emitCollectionApiCall('drop');
		const encryptedFields =
			options?.encryptedFields || this._velto._fleOptions?.encryptedFieldsMap?.[this._fullName]
				? undefined
				: await this._findEncryptedFields();
		const merged = { ...(await this._database._merge(options)), ...(encryptedFields && { encryptedFields }) };
		try {
			return await this._provider.dropCollection(...this._ns, merged);
		} catch (error) {
			if (!hasCodeName(error, 'NamespaceNotFound')) throw error;
			const message = `Namespace not found: ${this._name}`;
			this._instanceState.messageBus.emit('veltosh:warn', { method: 'drop', class: 'Collection', message });
			return false;
		}
	}

	/** An encrypted collection has others beside it, which go with it. */
	async _findEncryptedFields(): Promise<Document | undefined> {
		try {
			return (await this._findInfo())?.options?.encryptedFields;
		} catch {
			return undefined;
		}
	}

	async exists(): Promise<Document | null> {
		this._emitCollectionApiCall('exists');
		return (await this._findInfo()) ?? null;
	}

	async runCommand(commandName: string | Document, options?: Document): Promise<Document> {
		assertArgsDefinedType([commandName], [['string', 'object']], 'Collection.runCommand');
		if (typeof commandName !== 'string') {
			if (options) throw invalidArgument('Collection.runCommand takes a command string as its first arugment');
			return this._database._runCommand(commandName);
		}
		if (options && commandName in options) {
			throw invalidArgument('The "commandName" argument cannot be passed as an option to "runCommand".');
		}
		if (!new RegExp(HIDDEN_COMMANDS).test(commandName)) this._emitCollectionApiCall('runCommand', { commandName });
		return this._database._runCommand({ [commandName]: this._name, ...options });
	}

	async initializeOrderedBulkOp(): Promise<Bulk> {
		return this._initializeBulkOp('initializeOrderedBulkOp', true);
	}

	async initializeUnorderedBulkOp(): Promise<Bulk> {
		return this._initializeBulkOp('initializeUnorderedBulkOp', false);
	}

	async _initializeBulkOp(method: string, isOrdered: boolean): Promise<Bulk> {
		this._emitCollectionApiCall(method);
		const options = await this._database._baseOptions();
		const operation = await this._provider.initializeBulkOp(...this._ns, isOrdered, options);
		return new Bulk(this as unknown as Collection, operation);
	}

	getPlanCache(): PlanCache {
		this._emitCollectionApiCall('getPlanCache');
		return new PlanCache(this as unknown as Collection);
	}

	async mapReduce(map: unknown, reduce: unknown, optionsOrOut: string | Document): Promise<Document> {
		await this._instanceState.printDeprecationWarning(
			`Collection.mapReduce() is deprecated. Use an aggregation instead.\nSee ${makerPage('/docs/manual/core/map-reduce/')} for details.`,
		);
		assertArgsDefinedType([map, reduce, optionsOrOut], [true, true, true], 'Collection.mapReduce');
		this._emitCollectionApiCall('mapReduce', { map, reduce, out: optionsOrOut });
		const { explain, maxTimeMS, ...options } = processMapReduceOptions(optionsOrOut);
		const command = { mapReduce: this._name, map, reduce, ...options };
		return this._database._runCommand(explain ? { explain: command, verbosity: explain } : command, { maxTimeMS });
	}

	async validate(given: boolean | Document = false): Promise<Document> {
		this._emitCollectionApiCall('validate', { options: given });
		const options = isFlag(given) ? { full: readFlag('full', given) } : (given as Document);
		return this._database._runReadCommand({ validate: this._name, ...options });
	}

	async watch(pipeline: Document[] | Document = [], options: Document = {}): Promise<ChangeStreamCursor> {
		const [database, collection] = this._ns;
		return watch({
			velto: this._velto,
			name: collection,
			args: [pipeline, options],
			announce: args => this._emitCollectionApiCall('watch', args),
			open: async (stages, given) =>
				this._provider.watch(stages, await this._database._merge(given), {}, database, collection),
		});
	}
}
