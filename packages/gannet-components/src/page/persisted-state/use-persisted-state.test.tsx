/*
 * Runs the hook through a small counter whose storage is a Map, so that the stored texts can be
 * set up and looked at. Unmounting and rendering anew over the same Map plays the restart, because
 * only the Map lives on between the two.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { usePersistedState } from './use-persisted-state';

function Counter({ stored }: { stored: Map<string, string> }) {
	const storage = {
		getItem: (key: string) => stored.get(key),
		setItem: (key: string, text: string) => stored.set(key, text),
	};
	const [count, setCount] = usePersistedState<number | undefined>('count', () => 1, storage);
	return (
		<>
			<button type="button" onClick={() => setCount((count ?? 0) + 1)}>
				{String(count)}
			</button>
			<button type="button" onClick={() => setCount(undefined)}>
				Forget
			</button>
		</>
	);
}

test('a value is there again after a restart', async () => {
	// An empty text counts as nothing stored, so the counter starts from its initial 1, which the
	// effect then writes back.
	const stored = new Map([['count', '']]);
	const screen = await render(<Counter stored={stored} />);
	expect(stored.get('count')).toBe('1');
	await screen.getByText('1').click();
	await screen.unmount();

	const next = await render(<Counter stored={stored} />);
	await expect.element(next.getByText('2')).toBeVisible();
	// Undefined is stored as an empty text, so the next mount begins at 1 again and not at 2.
	await next.getByText('Forget').click();
	await next.unmount();

	const last = await render(<Counter stored={stored} />);
	await expect.element(last.getByText('1')).toBeVisible();
});

test('a damaged value is told', async () => {
	vi.spyOn(console, 'error').mockImplementation(() => {});
	await expect(render(<Counter stored={new Map([['count', '{']])} />)).rejects.toThrow(
		/^Failed to parse stored value, usePersistedState only supports serializeable values\. \S/,
	);
});
