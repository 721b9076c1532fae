import { CancelLoader, SpinLoader, SpinLoaderWithLabel } from './spin-loader';

export default {
	Spinner: () => <SpinLoader title="Loading" />,
	'With a text': () => <SpinLoaderWithLabel progressText="Loading databases" />,
	'To be cancelled': () => <CancelLoader progressText="Running the query" onCancel={() => {}} />,
};
