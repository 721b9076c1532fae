/*
 * Works the Performance tab in a browser window as a user would, by button names, keys and visible
 * text, against a made-up data service. The open helper sets the answers and hands the data
 * service back, so that a test can replace an answer while the polls go on. Expectations on
 * elements wait, because figures need more than one answer. The table at the end checks formatSI
 * alone, without a window.
 */
import { FakeDataService } from '@gannet/data-service-types';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import type { AnyWorkspacePlugin } from '@gannet/gannet-workspaces/page';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { PerformanceWorkspace } from '.';
import { formatSI } from './views/format-si';

async function open(preferences = {}) {
	const dataService = new FakeDataService();
	// Squares grow by 1, 3, 5 and so on, so successive moments have different figures: the theme
	// test waits for 5 and finds 1 at the oldest moment.
	let inserts = 0;
	dataService.answers.serverStatus = async () => ({
		localTime: new Date(),
		opcounters: { insert: (inserts++) ** 2 },
		globalLock: { activeClients: { readers: 1, writers: 0 }, currentQueue: { readers: 0, writers: 0 } },
		network: { bytesIn: 0, bytesOut: 0 },
		connections: { current: 3 },
		mem: { resident: 250 },
	});
	// The totals stay the same, so TopStore counts a time of 0 between answers and still lists the
	// collection, with shares of 0.
	const time = { time: 1000 };
	dataService.answers.top = async () => ({
		totals: { 'shop.orders': { total: time, readLock: time, writeLock: time } },
	});
	dataService.answers.currentOp = async () => ({ inprog: [{ opid: 5, op: 'query', ns: 'shop.orders' }] });
	const screen = await renderTestWindow({
		workspaces: [PerformanceWorkspace as AnyWorkspacePlugin],
		tabs: [{ type: 'Performance', connectionId: 'a' }],
		dataService,
		preferences,
	});
	return { screen, dataService };
}

test.each(['light', 'dark'] as const)('everybody can read and use the tab in the %s theme', async theme => {
	await setSystemTheme(theme);
	const { screen, dataService } = await open();
	const inserts = screen.getByTestId('performance-insert');
	await expect.element(inserts).toHaveTextContent('5');
	await expectAccessible('charts and lists');
	await expect.element(screen.getByTestId('performance-resident')).toHaveTextContent('250m');

	const clock = screen.getByTestId('server-stats-time');
	const slider = screen.getByRole('slider', { name: 'Moment of memory' });
	(slider.element() as SVGElement).focus();
	await userEvent.keyboard('{Home}');
	await expect.element(inserts).toHaveTextContent('1');
	// Time goes on in both.
	await expect.poll(() => clock.element().textContent === slider.element().getAttribute('aria-valuetext')).toBe(true);

	// Held before the click, so that the call stays open until the test makes it fail.
	const kill = dataService.hold('killOp');
	await screen.getByRole('button', { name: 'shop.orders' }).click();
	await expectAccessible('an operation');
	await screen.getByRole('button', { name: 'Kill Op' }).click();
	expect((await kill.called)[0]).toBe(5);
	kill.fail(new Error('not authorized'));
	// A failed killOp is reported under the name currentOp.
	await expect.element(screen.getByText('Command "currentOp" returned error "not authorized"')).toBeVisible();
	// Kill Op closes the details without waiting for the answer, so the lists are back already.
	await expect.element(screen.getByText('Hottest Collections')).toBeVisible();
	// The focused button went away with the details, and the focus must not fall back to the body.
	expect(document.activeElement).not.toBe(document.body);
	await expectAccessible('a failure');
});

test('in read-only mode an operation can be looked at, but not killed', async () => {
	const { screen } = await open({ readOnly: true });
	await screen.getByRole('button', { name: 'shop.orders' }).click();
	// Proves first that the details are open, since the lists have no such button either.
	await expect.element(screen.getByText('operation details')).toBeVisible();
	await expect.element(screen.getByRole('button', { name: 'Kill Op' })).not.toBeInTheDocument();
});

test('a line can be hidden, and the lists say when there is nothing to read', async () => {
	const { screen, dataService } = await open();
	const legend = screen.getByRole('button', { name: 'insert' });
	await legend.click();
	await expect.element(legend).toHaveAttribute('aria-pressed', 'false');
	// Takes the first path in the document, so it relies on insert being drawn first.
	const getOpacity = () => document.querySelector('.chart-line-group-container path')?.getAttribute('opacity');
	expect(getOpacity()).toBe('0');
	await legend.click();
	expect(getOpacity()).toBe('1');

	await screen.getByTestId('server-stats-time').hover(); // away from the charts, which a message moves down
	dataService.answers.top = async () => {
		throw new Error('no such command');
	};
	await expect.element(screen.getByText('⚠ DATA UNAVAILABLE')).toBeVisible();
	await expect.element(screen.getByText('Command "top" returned error "no such command"')).toBeVisible();
	// A failure of one command leaves the list of the other as it was.
	await expect.element(screen.getByRole('button', { name: 'shop.orders' })).toBeVisible();
});

// 999999 must not be rounded up to 1M, and 0.07 divided by 0.001 must read as a plain 70.
test.each([
	[0, '0'],
	[42, '42'],
	[1000, '1k'],
	[999_999, '999.999k'],
	[0.07, '70m'],
	[2.5e9, '2.5G'],
])('%d reads as %s', (value, text) => expect(formatSI(value)).toBe(text));
