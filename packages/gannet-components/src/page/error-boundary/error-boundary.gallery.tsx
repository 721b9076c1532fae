/*
 * Shows the message that takes the place of a child which throws on every draw.
 */
import { ErrorBoundary } from './error-boundary';

function Broken(): never {
	throw new Error("Cannot read properties of undefined (reading 'name')");
}

export default {
	'A part that failed': () => (
		<ErrorBoundary displayName="Sidebar">
			<Broken />
		</ErrorBoundary>
	),
};
