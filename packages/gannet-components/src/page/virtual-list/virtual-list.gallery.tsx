/*
 * Shows a hundred thousand cards in a view of 300 pixels. Each opens to three to seven more lines
 * and closes again, so heights change long after the first drawing.
 */
import { Body } from '@gannet/kit/page';
import { useState } from 'react';
import { useDefaultAction } from '../interaction/use-default-action';
import { KeylineCard } from '../keyline-card/keyline-card';
import { VirtualList } from './virtual-list';

const items = Array.from({ length: 100_000 }, (_, index) => `Document ${index + 1}`);

/**
 * The item keeps its open state itself and doesn't tell the list, which has to notice the new
 * height.
 */
function Item({ name, lines }: { name: string; lines: number }) {
	const [isOpen, setIsOpen] = useState(false);
	return (
		<KeylineCard contentStyle="clickable" style={{ padding: 16 }} {...useDefaultAction(() => setIsOpen(!isOpen))}>
			<Body>{name}</Body>
			{isOpen && Array.from({ length: lines }, (_, index) => <Body key={index}>Line {index + 1}</Body>)}
		</KeylineCard>
	);
}

export default {
	'A hundred thousand items that open': () => (
		<div style={{ height: 300 }}>
			<VirtualList
				items={items}
				estimateItemInitialHeight={() => 52}
				rowGap={8}
				renderItem={(name, ref, index) => (
					<div ref={ref}>
						<Item name={name} lines={3 + (index % 5)} />
					</div>
				)}
			/>
		</div>
	),
};
