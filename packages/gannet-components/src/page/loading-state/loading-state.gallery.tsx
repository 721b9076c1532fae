/*
 * Shows the waiting and the failed state, which differ only by `error`.
 */
import { LoadingState } from './loading-state';

export default {
	'On its way': () => <LoadingState subject="databases" onRetry={() => {}} />,
	Failed: () => <LoadingState subject="databases" error="connection timed out" onRetry={() => {}} />,
};
