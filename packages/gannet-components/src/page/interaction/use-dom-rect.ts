import { useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

/** The inner size of the element that gets the returned properties, all zeros before it is measured. */
export function useDOMRect<E extends Element = HTMLDivElement>() {
	const ref = useRef<E>(null);
	const [rect, setRect] = useState(() => new DOMRectReadOnly());
	useLayoutEffect(() => {
		// Drawn at once, or a frame with the old size would be painted before.
		const observer = new ResizeObserver(([entry]) => flushSync(() => setRect(entry.contentRect)));
		if (ref.current) observer.observe(ref.current);
		return () => observer.disconnect();
	}, []);
	return [{ ref }, rect] as const;
}
