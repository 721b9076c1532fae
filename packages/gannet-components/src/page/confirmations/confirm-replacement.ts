import isEqual from 'lodash/isEqual';
import { type ConfirmationRequest, showConfirmation } from './confirmations';

interface Replacement<Stored> {
	/** What the user began with. */
	known: Stored | null | undefined;
	/** What is about to be stored. */
	wanted: Stored;
	/** Gives what is stored at this moment, or nothing when that is gone. */
	read: () => Promise<Stored | undefined>;
	/** Asked when somebody else has changed it, perhaps with what is stored by now. With a signal, it goes with its tab. */
	question: ConfirmationRequest | ((stored: Stored) => ConfirmationRequest);
}

/**
 * Whether what is stored may be replaced as a whole. Asks until what the user was told of is what is stored, since that can
 * change while the question stands there. What is stored just as it is wanted needs no question: an earlier answer got lost.
 */
export async function confirmReplacement<Stored>(replacement: Replacement<Stored>): Promise<boolean> {
	const { wanted, read, question } = replacement;
	let { known } = replacement;
	for (;;) {
		const stored = await read();
		if (stored === undefined || isEqual(stored, known) || isEqual(stored, wanted)) return true;
		const request = typeof question === 'function' ? question(stored) : question;
		const isConfirmed = await showConfirmation({ ...request, variant: 'danger' }).catch(() => false); // taken back
		if (!isConfirmed) return false;
		known = stored;
	}
}
