/** What a question says of work that would be lost, given its names. */
export function describeLoss(work: readonly string[]): string {
	const list = new Intl.ListFormat('en-GB'); // takes 8 ms at first, for which no start has to wait
	return `You will lose ${list.format(new Set(work))}.`;
}
