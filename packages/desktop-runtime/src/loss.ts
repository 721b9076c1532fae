const list = new Intl.ListFormat('en-GB');

/** What a question says of work that would be lost, given its names. */
export const describeLoss = (work: readonly string[]): string => `You will lose ${list.format(new Set(work))}.`;
