import type { Document } from '@gannet/bson';
import type { DataService } from '@gannet/data-service-types';
import { debug } from '@gannet/gannet-logging';
import { Namespace } from '@gannet/veltodb-ns';
import round from 'lodash/round';
import type { PerformanceActions } from './performance-actions';
import { PolledListStore } from './polled-list-store';

/** An operation as the server describes it, and how long it has been running. */
export interface SlowOperation extends Document {
	opid?: number | string;
	op?: string;
	ns?: string;
	client?: string;
	/** The server that runs it. */
	host?: string;
	/** "true" or "false". */
	active?: string;
	/** "true" or "false". */
	waitingForLock?: string;
	ms_running: number;
}

const print = debug.extend('server-stats:current-op-store');
const asText = (value: unknown) => (value === undefined ? undefined : String(value));

function describeOperation(operation: Document): SlowOperation {
	const { op, ns, active, waitingForLock, microsecs_running } = operation;
	const complain = (missing: string) => print(`Error: currentOp result from DB did not include ${missing}`, operation);
	if (microsecs_running === undefined) complain("'microsecs_running'");
	if (ns === undefined || op === undefined) complain("'ns' or 'op'");
	if (active === undefined) complain("'active'");
	if (waitingForLock === undefined) complain("'waitingForLock'");
	return {
		...operation,
		ms_running: round(Number(microsecs_running ?? 0) / 1000, 2),
		active: asText(active),
		waitingForLock: asText(waitingForLock),
	};
}

/** The operations in progress, the longest first, of which one can be ended. */
export class CurrentOpStore extends PolledListStore<SlowOperation> {
	/** The first answer only begins, so that the first list comes with the first points of the charts. */
	#isStarting = true;
	#hasKillFailed = false;
	/** What the server last said, whatever moment is shown. */
	#inProgress: readonly Document[] = [];

	constructor(actions: PerformanceActions, dataService: Pick<DataService, 'currentOp' | 'killOp'>) {
		super(actions);
		this.poll('currentOp', async () => {
			const { inprog = [] } = await dataService.currentOp();
			this.#inProgress = inprog;
			if (!this.#isStarting) this.#add(inprog);
			this.#isStarting = false;
		});
		actions.killOp.listen(async id => {
			const error: Error | null = await dataService.killOp(id).then(
				() => null,
				error => error,
			);
			if (error || this.#hasKillFailed) actions.dbError({ op: 'currentOp', error });
			this.#hasKillFailed = error !== null;
		});
	}

	/** After an election, another server may have an operation with the same id. */
	isRunning({ opid, host }: SlowOperation): boolean {
		return this.#inProgress.some(operation => operation.opid === opid && operation.host === host);
	}

	#add(operations: readonly Document[]) {
		const list = operations
			.filter(({ ns }) => ns === undefined || !new Namespace(ns).specialish)
			.map(describeOperation)
			.sort((a, b) => b.ms_running - a.ms_running);
		this.record({ list });
	}
}
