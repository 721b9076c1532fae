import debounce from 'lodash/debounce';
import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';

const windowSize = () => ({ width: window.innerWidth, height: window.innerHeight });

export function useWindowSize(): { width: number; height: number } {
	const [size, setSize] = useState(windowSize);
	useEffect(() => {
		const update = debounce(() => setSize(windowSize()), 100);
		window.addEventListener('resize', update);
		return () => {
			window.removeEventListener('resize', update);
			update.cancel();
		};
	}, []);
	return size;
}

/** The room above or below the element, whichever is greater; unknown before the element is there. */
export function useVerticalRoom(element: RefObject<Element | null>, margin = 8): number | undefined {
	const { height } = useWindowSize();
	const [room, setRoom] = useState<number>();
	// Measured after every render: nothing else tells that the element has moved.
	useLayoutEffect(() => {
		if (!element.current) return;
		const { top, bottom } = element.current.getBoundingClientRect();
		setRoom(Math.max(height - bottom, top) - margin);
	});
	return room;
}

export function useScrollIntoContainer(
	active: RefObject<HTMLElement | null>,
	container: RefObject<HTMLElement | null>,
	offset = 0,
): void {
	useEffect(() => {
		if (!active.current || !container.current) return;
		const { offsetTop, offsetHeight } = active.current;
		const { clientHeight, scrollTop } = container.current;
		if (offsetTop + offsetHeight > clientHeight || offsetTop < scrollTop) {
			container.current.scrollTo({ top: offsetTop - offset, behavior: 'smooth' });
		}
	}, [active, container, offset]);
}

/** Whether at least that share of the element shows inside the root, or in the window when there is none. */
export function useIsInView(
	element: RefObject<Element | null>,
	{
		root = null,
		threshold = 0,
		initially = true,
	}: { root?: Element | null; threshold?: number; initially?: boolean } = {},
): boolean {
	const [isInView, setIsInView] = useState(initially);
	useEffect(() => {
		if (!element.current) return;
		const observer = new IntersectionObserver(
			entries => {
				const last = entries.at(-1);
				if (last) setIsInView(last.isIntersecting && last.intersectionRatio >= threshold);
			},
			{ root, threshold },
		);
		observer.observe(element.current);
		return () => observer.disconnect();
	}, [element, root, threshold]);
	return isInView;
}
