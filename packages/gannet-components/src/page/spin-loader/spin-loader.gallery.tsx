/*
 * Maps the title of each example to a function that draws a loader; cancelling does nothing here,
 * as its handler is empty.
 */
import { RefreshIcon } from './refresh-icon';
import { CancelLoader, SpinLoader, SpinLoaderWithLabel } from './spin-loader';

export default {
	Spinner: () => <SpinLoader title="Loading" />,
	'Refresh icon': () => <RefreshIcon isRefreshing />,
	'With a text': () => <SpinLoaderWithLabel progressText="Loading databases" />,
	'To be cancelled': () => <CancelLoader progressText="Running the query" onCancel={() => {}} />,
};
