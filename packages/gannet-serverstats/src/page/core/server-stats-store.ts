import type { DataService, ServerStatus } from '@gannet/data-service-types';
import { createActions, StateStore } from '@gannet/gannet-app-registry/page';
import { answerPolls } from './answer-polls';
import type { PerformanceActions } from './performance-actions';

/** Asks for the figures of the server, which the charts show. */
export class ServerStatsStore extends StateStore<{ isPaused: boolean }> {
	/** Brings each answer to the charts. */
	readonly replied = createActions<{ replied: [reply: ServerStatus, isPaused: boolean] }>(['replied']).replied;

	constructor(actions: PerformanceActions, dataService: Pick<DataService, 'serverStatus'>) {
		super({ isPaused: false });
		actions.pause.listen(() => this.setState({ isPaused: !this.state.isPaused }));
		let asked = 0;
		let answered = 0;
		answerPolls(actions, 'serverStatus', {
			ask: async () => {
				const number = ++asked;
				const reply = await dataService.serverStatus();
				if (number < answered) return; // overtaken by a later answer
				answered = number;
				this.replied(reply, this.state.isPaused);
			},
		});
	}
}
