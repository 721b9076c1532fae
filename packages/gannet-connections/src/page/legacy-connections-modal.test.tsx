/*
 * Mounts the modal three times over a storage that knows one old connection, to see whether the
 * choice not to show it again outlasts a mount. localStorage is cleared afterwards, so that no
 * choice is left for another test.
 */
import type { ConnectionStorage } from '@gannet/connection-storage';
import { ConnectionStorageProvider } from '@gannet/connection-storage/page';
import { afterEach, expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { LegacyConnectionsModal } from '.';

afterEach(() => localStorage.clear());

const show = (...names: string[]) => {
	const storage = { getLegacyConnections: async () => names.map(name => ({ name })) };
	return render(
		<ConnectionStorageProvider value={storage as unknown as ConnectionStorage}>
			<LegacyConnectionsModal />
		</ConnectionStorageProvider>,
	);
};

test('old connections are told of at each start, until the user has heard enough of them', async () => {
	// The first round closes the modal without the checkbox, so it must come back in the second,
	// which ticks it.
	for (const isLastTime of [false, true]) {
		const screen = await show('Old one');
		await expect.element(screen.getByText('Old one')).toBeVisible();
		if (isLastTime) await screen.getByText("Don't show this again").click();
		await screen.getByRole('button', { name: 'Close', exact: true }).click();
		await expect.element(screen.getByText('Old one')).not.toBeInTheDocument();
		await screen.unmount();
	}
	const screen = await show('Old one');
	// Gives the list time to arrive; before that, the modal would be absent in any case.
	await new Promise(resolve => setTimeout(resolve));
	expect(screen.getByText('Old one').query()).toBeNull();
});
