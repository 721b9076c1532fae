import { registerClass } from './framework/register-class';
import { ShellApiClass } from './framework/shell-classes';

/** Where scripts of old set how many documents are shown at a time. */
export class DBQuery extends ShellApiClass {
	get shellBatchSize(): number | undefined {
		return this._instanceState.displayBatchSizeFromDBQuery;
	}

	set shellBatchSize(size: number | undefined) {
		this._instanceState.printDeprecationWarning(
			'DBQuery.shellBatchSize is deprecated, please use config.set("displayBatchSize") instead',
		);
		this._instanceState.displayBatchSizeFromDBQuery = size;
	}
}
registerClass(DBQuery, { name: 'DBQuery', methods: {}, properties: ['shellBatchSize'], deprecated: true });
