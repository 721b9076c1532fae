/*
 * Tests the provider, the anchor and the sections together in a real browser. `Page` mounts
 * sections by name, so that a rerender with other names adds or removes them while the drawer
 * stays.
 */
import { createContext, useContext, useEffect } from 'react';
import { beforeAll, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ErrorBoundary } from '../error-boundary/error-boundary';
import { DrawerAnchor } from './drawer-anchor';
import { DrawerContentProvider, useDrawerActions } from './drawer-content-provider';
import { DrawerSection } from './drawer-section';

// On narrow screens the drawer is smaller.
beforeAll(() => page.viewport(1000, 600));

/**
 * The default would show if the section's children took their context from the drawer, where they
 * end up in the DOM.
 */
const Place = createContext('the drawer');
const Where = () => <p>From {useContext(Place)}</p>;

function Page({ names }: { names: string[] }) {
	// Works only below the provider, which is why `Example` puts that around `Page`.
	const actions = useDrawerActions();
	return (
		<DrawerAnchor>
			<Place value="the page">
				<button type="button" onClick={() => actions.openDrawer('late')}>
					Open late
				</button>
				{names.includes('late') && (
					<DrawerSection id="late" title="Late" label="Late" glyph="Cloud">
						Late content
					</DrawerSection>
				)}
				{names.includes('second') && (
					<DrawerSection id="second" title="Second" label="Second" glyph="Cloud" order={2} />
				)}
				{names.includes('first') && (
					<DrawerSection id="first" title="First" label="First" glyph="Cloud" order={1} autoOpen>
						<Where />
					</DrawerSection>
				)}
			</Place>
		</DrawerAnchor>
	);
}
const Example = ({ names }: { names: string[] }) => (
	<DrawerContentProvider>
		<div style={{ width: 900, height: 300 }}>
			<Page names={names} />
		</div>
	</DrawerContentProvider>
);

test('shows the sections that are mounted anywhere below it', async () => {
	const screen = await render(<Example names={['late', 'second', 'first']} />);
	const labels = () =>
		screen
			.getByRole('toolbar')
			.getByRole('button')
			.elements()
			.map(button => button.getAttribute('aria-label'));
	// Late is mounted first, yet comes last because it has no `order`.
	await expect.poll(labels).toEqual(['First', 'Second', 'Late']);
	// Opened by itself, with the context of the page.
	await expect.element(screen.getByText('From the page')).toBeVisible();
	await screen.getByRole('button', { name: 'Close drawer' }).click();
	const drawer = screen.getByTestId('pal-drawer');
	await screen.rerender(<Example names={['late', 'first']} />);
	// `first` has `autoOpen` and the list of sections has just changed, but the anchor already
	// knew its id. So the drawer that the user closed stays closed.
	await expect.poll(labels).toEqual(['First', 'Late']);
	await expect.element(drawer).toHaveAttribute('aria-hidden', 'true');

	await screen.getByRole('button', { name: 'Open late' }).click();
	await expect.element(screen.getByText('Late content')).toBeVisible();
	// With no sections left the open drawer must go, down to a width of 0, and not leave an empty
	// strip beside the page.
	await screen.rerender(<Example names={[]} />);
	await expect.element(drawer).toHaveAttribute('aria-hidden', 'true');
	expect(drawer.element().getBoundingClientRect().width).toBe(0);
});

test('a component can open the drawer as soon as it is there; without a drawer nothing happens', async () => {
	const Opener = () => {
		const { openDrawer } = useDrawerActions();
		// There is no provider here, so this calls the empty function of the context's default
		// value. The effect must neither throw nor keep the text from showing.
		useEffect(() => openDrawer('details'), [openDrawer]);
		return 'shown';
	};
	const screen = await render(<Opener />);
	await expect.element(screen.getByText('shown')).toBeVisible();
});

test('a section without a drawer is an error', async () => {
	const onError = vi.fn();
	// The section throws in a layout effect, after it was drawn; a boundary catches that just as
	// it does a failure while drawing.
	await render(
		<ErrorBoundary onError={onError}>
			<DrawerSection id="lost" label="Lost" glyph="Cloud" />
		</ErrorBoundary>,
	);
	expect(onError.mock.calls[0]?.[0].message).toBe(
		'Can not use DrawerSection without DrawerAnchor being mounted on the page',
	);
});
