import { createActions } from '@gannet/gannet-app-registry/page';
import { allNames } from '@gannet/gannet-utils';
import type { SlowOperation } from './current-op-store';

/** What the page asks the server again and again. */
export type PolledCommand = 'top' | 'currentOp' | 'serverStatus';

interface PerformanceEvents {
	/** What is shown stands still from now on, or goes on. */
	pause: [];
	serverStats: [];
	top: [];
	currentOp: [];
	/** A command has failed, or works again. A refused kill, which counts as `currentOp`, ends no poll. */
	dbError: [failure: { op: PolledCommand; error: Error | null; isKill?: boolean }];
	showOperationDetails: [operation: SlowOperation];
	hideOperationDetails: [];
	killOp: [id: number | string];
	/** With the index of the point in the charts that the user looks at. */
	mouseOver: [index: number];
	mouseOut: [];
}

export type PerformanceActions = ReturnType<typeof createPerformanceActions>;

/** How the views and stores of one page tell each other what happens. */
export const createPerformanceActions = () =>
	createActions<PerformanceEvents>(
		allNames<keyof PerformanceEvents>({
			pause: true,
			serverStats: true,
			top: true,
			currentOp: true,
			dbError: true,
			showOperationDetails: true,
			hideOperationDetails: true,
			killOp: true,
			mouseOver: true,
			mouseOut: true,
		}),
	);
