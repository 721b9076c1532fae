import type { DataService, ServerStatus } from '@gannet/data-service-types';
import { createActions, StateStore } from '@gannet/gannet-app-registry/page';
import type { PerformanceActions } from './performance-actions';

/** Asks for the figures of the server, which the charts show. */
export class ServerStatsStore extends StateStore<{ isPaused: boolean }> {
	/** Brings each answer to the charts. */
	readonly replied = createActions<{ replied: [reply: ServerStatus, isPaused: boolean] }>(['replied']).replied;

	constructor(actions: PerformanceActions, dataService: Pick<DataService, 'serverStatus'>) {
		super({ isPaused: false });
		actions.pause.listen(() => this.setState({ isPaused: !this.state.isPaused }));
		actions.serverStats.listen(async () => {
			try {
				this.replied(await dataService.serverStatus(), this.state.isPaused);
			} catch (error) {
				actions.dbError({ op: 'serverStatus', error: error as Error });
			}
		});
	}
}
