/*
 * Shows a card as plain content and as a clickable button.
 */
import { Card } from './card';

export default {
	Plain: () => <Card>Something to read</Card>,
	Clickable: () => (
		<Card as="button" contentStyle="clickable">
			Something to open
		</Card>
	),
};
