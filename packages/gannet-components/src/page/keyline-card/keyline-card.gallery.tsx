/*
 * Shows the card in both of its forms, with padding from the content because the card sets none.
 */
import { Body } from '@gannet/kit/page';
import { KeylineCard } from './keyline-card';

export default {
	Card: () => (
		<KeylineCard>
			<Body style={{ padding: 16 }}>A card</Body>
		</KeylineCard>
	),
	Clickable: () => (
		<KeylineCard contentStyle="clickable">
			<Body style={{ padding: 16 }}>A card to be clicked</Body>
		</KeylineCard>
	),
};
