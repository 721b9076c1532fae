import { useEffect, useState } from 'react';

/** Long enough for somebody who types letter by letter. */
const pauseMS = 1000;

/**
 * Holds a complaint about a text back until the user has paused: half a word is no mistake yet, and what moves under the
 * hands of somebody who types is in their way. That it is over shows at once.
 */
export function useComplaintAfterPause(complaint: string | undefined, text: string): string | undefined {
	const [shown, setShown] = useState(complaint);
	useEffect(() => {
		if (!complaint) return setShown(undefined);
		const timer = setTimeout(() => setShown(complaint), pauseMS);
		return () => clearTimeout(timer);
	}, [complaint, text]);
	return complaint && shown;
}
