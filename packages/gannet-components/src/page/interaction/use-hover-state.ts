import { useMemo, useState } from 'react';

/** What an element needs to tell whether the pointer is over it, and what it told. */
export function useHoverState() {
	const [isHovered, setIsHovered] = useState(false);
	const handlers = useMemo(
		() => ({ onMouseEnter: () => setIsHovered(true), onMouseLeave: () => setIsHovered(false) }),
		[],
	);
	return [handlers, isHovered, setIsHovered] as const;
}
