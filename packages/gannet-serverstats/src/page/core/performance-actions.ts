import { createActions } from '@gannet/gannet-app-registry/page';
import { allNames } from '@gannet/gannet-utils';
import type { SlowOperation } from './current-op-store';

/** What the page asks the server again and again. */
export type PolledCommand = 'top' | 'currentOp' | 'serverStatus';

interface PerformanceEvents {
	/** What is shown stands still from now on, or goes on. */
	pause: [];
	serverStatus: [];
	top: [];
	currentOp: [];
	/** A command has failed, or works again. A refused kill counts as `currentOp`. */
	dbError: [failure: { op: PolledCommand; error: Error | null }];
	showOperationDetails: [operation: SlowOperation];
	hideOperationDetails: [];
	killOp: [id: number | string];
	/** With how much older the point is that the user looks at in the charts than the newest one, in milliseconds. */
	mouseOver: [age: number];
	mouseOut: [];
}

export type PerformanceActions = ReturnType<typeof createPerformanceActions>;

/** How the views and stores of one page tell each other what happens. */
export const createPerformanceActions = () =>
	createActions<PerformanceEvents>(
		allNames<keyof PerformanceEvents>({
			pause: true,
			serverStatus: true,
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
