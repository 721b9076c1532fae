/*
 * Builds the stores of one performance page and connects them. They share one set of actions,
 * through which polls, failures, pauses and pointing reach them. Answers about the server's status
 * go through the stats store to the charts, and the hover store follows the charts.
 */
import type { DataService } from '@gannet/data-service-types';
import type { VeltoDBInstance } from '@gannet/instance-model';
import { createChartStores } from './chart-store';
import { CurrentOpStore } from './current-op-store';
import { HoverStore } from './hover-store';
import { createPerformanceActions } from './performance-actions';
import { PerformanceErrorStore } from './performance-error-store';
import { ServerStatsStore } from './server-stats-store';
import { TopStore } from './top-store';

export interface PerformanceServices {
	dataService: DataService;
	instance: VeltoDBInstance;
}

export type Performance = ReturnType<typeof createPerformance>;

/** All that one page knows of its server. A page that is opened again begins anew with another one. */
export function createPerformance({ dataService, instance }: PerformanceServices) {
	const performanceActions = createPerformanceActions();
	// Comes before the charts, which listen to its replies from their construction on.
	const serverStatsStore = new ServerStatsStore(performanceActions, dataService);
	// The hover store gets these in their order and takes its moment from the first one that has
	// points.
	const chartStores = createChartStores(serverStatsStore);
	return {
		isVeltos: dataService.isVeltos(),
		performanceActions,
		serverStatsStore,
		chartStores,
		topStore: new TopStore(performanceActions, dataService, instance),
		currentOpStore: new CurrentOpStore(performanceActions, dataService),
		performanceErrorStore: new PerformanceErrorStore(performanceActions),
		hoverStore: new HoverStore(performanceActions, Object.values(chartStores)),
	};
}
