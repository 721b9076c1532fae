import { useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

/**
 * The inner size of the element that gets the returned properties, all zeros before it is measured. Who needs less than the
 * size gives a function that reads it, and is drawn anew only when that changes.
 */
export function useDOMRect<E extends Element = HTMLDivElement, Value = DOMRectReadOnly>(
	read = (rect: DOMRectReadOnly) => rect as Value,
) {
	const ref = useRef<E>(null);
	const [value, setValue] = useState(() => read(new DOMRectReadOnly()));
	useLayoutEffect(() => {
		// The new size is drawn at once, or a frame with the old one would be painted before.
		const observer = new ResizeObserver(([entry]) => flushSync(() => setValue(read(entry.contentRect))));
		if (ref.current) observer.observe(ref.current);
		return () => observer.disconnect();
	}, []);
	return [{ ref }, value] as const;
}
