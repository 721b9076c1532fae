import type { Subscribable } from '@gannet/gannet-utils';
import throttle from 'lodash/throttle';

interface ModelEvents {
	/** What the user waits for, such as the status of a list. */
	atOnce: readonly string[];
	/** What comes many times in a row, such as the statistics of each member. */
	throttled: readonly string[];
}

/**
 * Keeps a copy of a model up to date, such as the one in a store: `copy` runs again after these events, for the frequent
 * ones at most about three times a second. Gives the function that ends it.
 */
export function followModel(model: Subscribable, { atOnce, throttled }: ModelEvents, copy: () => void): () => void {
	const copySoon = throttle(copy, 300);
	/** Begins a new period: what comes on the heels of it is copied together at its end. */
	const copyNow = () => {
		copySoon.cancel();
		copySoon();
	};
	for (const event of atOnce) model.on(event, copyNow);
	for (const event of throttled) model.on(event, copySoon);
	return () => {
		for (const event of atOnce) model.removeListener(event, copyNow);
		for (const event of throttled) model.removeListener(event, copySoon);
		copySoon.cancel();
	};
}
