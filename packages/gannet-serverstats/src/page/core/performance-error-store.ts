import { StateStore } from '@gannet/gannet-app-registry/page';
import type { PerformanceActions, PolledCommand } from './performance-actions';

/** Whether two failures are the same, though servers put the time into their messages: each new one is read aloud. */
const isSame = (a: (Error & { code?: unknown }) | null, b: (Error & { code?: unknown }) | null) =>
	a?.name === b?.name && (a?.code ?? a?.message) === (b?.code ?? b?.message);

/** The last failure of each command. */
export class PerformanceErrorStore extends StateStore<{ readonly [Op in PolledCommand]: Error | null }> {
	constructor(actions: PerformanceActions) {
		super({ top: null, currentOp: null, serverStatus: null });
		actions.dbError.listen(({ op, error }) => {
			if (!isSame(error, this.state[op])) this.setState({ [op]: error });
		});
	}
}
