import { StateStore } from '@gannet/gannet-app-registry/page';
import type { PerformanceActions, PolledCommand } from './performance-actions';

/** The last failure of each command. */
export class PerformanceErrorStore extends StateStore<{ readonly [Op in PolledCommand]: Error | null }> {
	constructor(actions: PerformanceActions) {
		super({ top: null, currentOp: null, serverStatus: null });
		actions.dbError.listen(({ op, error }) => {
			const known = this.state[op];
			if (error?.name !== known?.name || error?.message !== known?.message) this.setState({ [op]: error });
		});
	}
}
