/*
 * Plays the store and the user against confirmReplacement: one list holds what successive reads
 * return, the other the answers to successive questions. Both must be used up exactly.
 */
import { expect, onTestFinished, test } from 'vitest';
import { confirmReplacement } from './confirm-replacement';
import { showConfirmationsWith } from './confirmations';

const known = { rule: 'mine' };

test.each<[string, stored: (object | undefined)[], answers: boolean[], isConfirmed: boolean]>([
	['nobody has changed it', [{ rule: 'mine' }], [], true],
	['it is stored already as it is wanted', [{ rule: 'new' }], [], true],
	['it is gone', [undefined], [], true],
	['the user keeps the change', [{ rule: 'theirs' }], [false], false],
	['the user gives it up', [{ rule: 'theirs' }, { rule: 'theirs' }], [true], true],
	['another change comes with the question', [{ rule: 'theirs' }, { rule: 'later' }], [true, false], false],
	['the change is taken back meanwhile', [{ rule: 'theirs' }, { rule: 'new' }], [true], true],
])('%s', async (_case, stored, answers, isConfirmed) => {
	// A question beyond the listed answers is refused, so an unexpected one can't loop on.
	onTestFinished(showConfirmationsWith(question => question?.answer(answers.shift() ?? false)));
	const read = async () => stored.shift();
	expect(await confirmReplacement({ known, wanted: { rule: 'new' }, read, question: {} })).toBe(isConfirmed);
	// Leftovers would mean fewer reads or questions than the case expects.
	expect([stored, answers]).toEqual([[], []]);
});

test('a question that is taken back with its tab replaces nothing', async () => {
	const closing = new AbortController();
	// Aborting while the question stands makes it reject, which counts as a no. The stored {}
	// differs from the known rule, so a question does come up.
	onTestFinished(showConfirmationsWith(question => question && closing.abort()));
	const replacement = { known, wanted: known, read: async () => ({}), question: { signal: closing.signal } };
	expect(await confirmReplacement(replacement)).toBe(false);
});
