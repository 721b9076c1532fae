import { Card } from '@gannet/kit/page';
import { useState } from 'react';
import { VirtualList } from './virtual-list';

const items = Array.from({ length: 100_000 }, (_, index) => `Document ${index + 1}`);

function Item({ name, lines }: { name: string; lines: number }) {
	const [isOpen, setIsOpen] = useState(false);
	return (
		<Card onClick={() => setIsOpen(!isOpen)}>
			{name}
			{isOpen && Array.from({ length: lines }, (_, index) => <div key={index}>Line {index + 1}</div>)}
		</Card>
	);
}

export default {
	'A hundred thousand items that open': () => (
		<div style={{ height: 300 }}>
			<VirtualList
				items={items}
				estimateItemInitialHeight={() => 70}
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
