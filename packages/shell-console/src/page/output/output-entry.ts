/** One entry of the console's output. */
export interface ShellOutputEntry {
	/** Another one for each entry of a window. */
	key: number;
	format: 'input' | 'output' | 'error';
	/** The type of a result, by which its renderer is chosen. */
	type?: string | null;
	value?: unknown;
}

let lastKey = -1;

export const createEntry = (entry: Omit<ShellOutputEntry, 'key'>): ShellOutputEntry => ({ ...entry, key: ++lastKey });
