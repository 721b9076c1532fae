import { useEffect, useState } from 'react';

/** In pixels: about the height of a window. */
const distance = 800;

/** Whether the element that gets the ref is in sight, or will soon be when the user scrolls. */
export function useIsNear<E extends Element>() {
	const [element, setElement] = useState<E | null>(null);
	const [isNear, setIsNear] = useState(false);
	useEffect(() => {
		if (!element) return;
		const options: IntersectionObserverInit & { scrollMargin: string } = { scrollMargin: `${distance}px 0px` };
		const observer = new IntersectionObserver(entries => setIsNear(entries.at(-1)?.isIntersecting ?? false), options);
		observer.observe(element);
		return () => observer.disconnect();
	}, [element]);
	return [setElement, isNear] as const;
}
