export interface HeightChange {
	element: Element;
	/** How high the item was taken to be until now. */
	before: number;
	/** How much higher it is. */
	growth: number;
	/** The item was never measured before. */
	isNew: boolean;
}

export interface ItemHeights {
	/** Unknown until the item was drawn. */
	get(index: number): number | undefined;
	observe(element: Element, index: number): void;
	unobserve(element: Element): void;
	/** Measures the item around an element now, not with the next frame. */
	measureAround(inner: Element | null): void;
	disconnect(): void;
}

/**
 * Measures the items of a list while they are drawn and remembers their heights. All changes of a frame are told
 * together, with the index from which on items have to move.
 */
export function createItemHeights(
	getAssumedHeight: (index: number) => number,
	onChange: (firstIndex: number, changes: HeightChange[]) => void,
): ItemHeights {
	const measured: number[] = [];
	const indexes = new Map<Element, number>();
	const reported = new Map<Element, number>();
	let frame = 0;

	function update() {
		const changes: HeightChange[] = [];
		let firstIndex = Number.POSITIVE_INFINITY;
		for (const [element, height] of reported) {
			const index = indexes.get(element);
			if (index === undefined) continue;
			const before = getAssumedHeight(index);
			const isNew = measured[index] === undefined;
			measured[index] = height;
			if (height === before) continue;
			changes.push({ element, before, growth: height - before, isNew });
			firstIndex = Math.min(firstIndex, index);
		}
		reported.clear();
		if (changes.length > 0) onChange(firstIndex, changes);
	}

	const observer = new ResizeObserver(entries => {
		for (const { target, borderBoxSize } of entries) reported.set(target, borderBoxSize[0].blockSize);
		cancelAnimationFrame(frame);
		frame = requestAnimationFrame(update);
	});

	return {
		get: index => measured[index],
		observe(element, index) {
			indexes.set(element, index);
			observer.observe(element, { box: 'border-box' });
		},
		unobserve(element) {
			indexes.delete(element);
			observer.unobserve(element);
		},
		measureAround(inner) {
			const element = [...indexes.keys()].find(element => element.contains(inner));
			if (!element) return;
			reported.set(element, element.getBoundingClientRect().height);
			update();
		},
		disconnect() {
			cancelAnimationFrame(frame);
			observer.disconnect();
		},
	};
}
