import { StateStore } from '@gannet/gannet-app-registry/page';
import type { PerformanceActions, PolledCommand } from './performance-actions';

/** Messages of the same failure differ, since servers put the time and more into them. Each new one would be read aloud. */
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
