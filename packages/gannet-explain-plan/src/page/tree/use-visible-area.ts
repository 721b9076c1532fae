import { useCallback, useState } from 'react';

interface Area {
	readonly left: number;
	readonly top: number;
	readonly right: number;
	readonly bottom: number;
}

/** Pixels around what is in sight that are drawn as well, so that nothing appears late. */
const margin = 400;

function measure({ scrollLeft, scrollTop, clientWidth, clientHeight }: HTMLElement): Area {
	// In steps, so that not every pixel of scrolling draws anew.
	const left = scrollLeft - (scrollLeft % margin);
	const top = scrollTop - (scrollTop % margin);
	return {
		left: left - margin,
		top: top - margin,
		right: left + clientWidth + 2 * margin,
		bottom: top + clientHeight + 2 * margin,
	};
}

const isSame = (a: Area, b: Area) =>
	a.left === b.left && a.top === b.top && a.right === b.right && a.bottom === b.bottom;

/** Gives the reference for an element that scrolls, and a function that tells whether a part of its content is near. */
export function useVisibleArea() {
	const [area, setArea] = useState<Area>({ left: 0, top: 0, right: 0, bottom: 0 });
	const ref = useCallback((element: HTMLElement | null) => {
		if (!element) return;
		const update = () => setArea(current => (isSame(current, measure(element)) ? current : measure(element)));
		const observer = new ResizeObserver(update);
		observer.observe(element);
		element.addEventListener('scroll', update, { passive: true });
		update();
		return () => {
			observer.disconnect();
			element.removeEventListener('scroll', update);
		};
	}, []);
	const isVisible = ({ left, top, right, bottom }: Area) =>
		left < area.right && right > area.left && top < area.bottom && bottom > area.top;
	return [ref, isVisible] as const;
}
