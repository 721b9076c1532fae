import { useCallback, useEffect, useRef, useState } from 'react';
import { findTopDialog } from '../interaction/is-dialog-open';

/**
 * Toasts that were there before a dialog opened lie below it, or they would cover its buttons in a small window. `rise` tells
 * that a new one has come, which has to be seen.
 */
export function useToastLevel() {
	const [isBelow, setIsBelow] = useState(false);
	const covered = useRef<Element>(undefined);
	useEffect(() => {
		const observer = new MutationObserver(() => {
			const dialog = findTopDialog();
			setIsBelow(dialog !== undefined && dialog !== covered.current);
		});
		observer.observe(document.body, { childList: true });
		return () => observer.disconnect();
	}, []);
	const rise = useCallback(() => {
		covered.current = findTopDialog();
		setIsBelow(false);
	}, []);
	return { isBelow, rise };
}
