import { type RefObject, useCallback } from 'react';

/**
 * Gives the reference for something above a part that scrolls. When it takes more or fewer lines, what the user points at in that
 * part stays under the pointer.
 */
export const useSteadyContent = (scroller: RefObject<HTMLElement | null>) =>
	useCallback(
		(element: HTMLElement | null) => {
			if (!element) return;
			let height = element.offsetHeight;
			const observer = new ResizeObserver(() => {
				const growth = element.offsetHeight - height;
				height += growth;
				if (scroller.current?.matches(':hover')) scroller.current.scrollTop += growth;
			});
			observer.observe(element);
			return () => observer.disconnect();
		},
		[scroller],
	);
