/*
 * Checks what the provider hands down to the components below it: the theme, the link parameters,
 * the height of dialogs and the signal callbacks. Small consumers are rendered inside it and the
 * outcome is read from the page, with a second render where a change of props matters. The
 * building of link addresses is tested as a plain function, and the text input is rendered without
 * a provider.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { useSignalHooks } from '../signal-hooks/signal-hooks';
import { setSystemTheme } from '../test-page';
import { useDarkMode } from '../theme/dark-mode';
import { urlWithUtmParams } from '../theme/maker-links';
import { ConfirmationModal } from '../wrappers/confirmation-modal';
import { Icon } from '../wrappers/icon';
import { Button, IconButton, Link } from '../wrappers/links';
import { TextInput } from '../wrappers/text-input';
import { GannetComponentsProvider } from './provider';

test('the theme follows the system unless it is given', async () => {
	await setSystemTheme('light');
	const ThemeName = () => (useDarkMode() ? 'dark' : 'light');
	// False is a given theme and not a missing one, so the system's switch to dark below must not
	// show.
	const screen = await render(<GannetComponentsProvider darkMode={false} children={<ThemeName />} />);
	const { container } = screen;
	await setSystemTheme('dark');
	expect(container.textContent).toBe('light');
	// The same provider stays mounted and only loses the prop, so it has to take up the dark theme
	// that the system has by now.
	await screen.rerender(<GannetComponentsProvider children={<ThemeName />} />);
	expect(container.textContent).toBe('dark');
	await setSystemTheme('light');
	// Waits, because the render that answers the system's change may come a little later.
	await vi.waitFor(() => expect(container.textContent).toBe('light'));
	await screen.rerender(<GannetComponentsProvider children={({ darkMode }) => String(darkMode)} />);
	expect(container.textContent).toBe('false');
});

test('only links to the maker get parameters, and keep those they have', () => {
	const given = { utmSource: 'gannet', utmMedium: 'product' };
	// Each key is the address put in, each value the one expected back. A parameter that is
	// already there wins, so "mail" stays and only the medium is added, and new parameters go
	// before the hash. Hosts that merely begin or end like the maker's get nothing, and addresses
	// without a host come back unchanged.
	const addresses = {
		'https://veltodb.example': 'https://veltodb.example/?utm_source=gannet&utm_medium=product',
		'https://www.veltodb.example/docs?a=1#top':
			'https://www.veltodb.example/docs?a=1&utm_source=gannet&utm_medium=product#top',
		'https://veltodb.example/?utm_source=mail': 'https://veltodb.example/?utm_source=mail&utm_medium=product',
		'https://notveltodb.example': 'https://notveltodb.example/',
		'https://veltodb.example.org/a': 'https://veltodb.example.org/a',
		'#anchor': '#anchor',
		'/path': '/path',
	};
	for (const [address, expected] of Object.entries(addresses)) expect(urlWithUtmParams(address, given)).toBe(expected);
	// With nothing to add, the address still comes back in the normal form of a URL, with a slash
	// for the empty path.
	expect(urlWithUtmParams('https://veltodb.example', {})).toBe('https://veltodb.example/');
});

test('buttons and links carry the parameters of the window', async () => {
	const href = 'https://veltodb.example/docs';
	const screen = await render(
		<GannetComponentsProvider utmSource="gannet">
			<Link href={href}>Link</Link>
			<Button href={href}>Button</Button>
			<IconButton href={href} aria-label="Icon">
				<Icon glyph="Link" size="xsmall" />
			</IconButton>
			<Button href="">No link</Button>
		</GannetComponentsProvider>,
	);
	const links = screen.getByRole('link').elements() as HTMLAnchorElement[];
	// Only the source was given to the provider, so no "utm_medium" may appear. The button with
	// the empty address must not count among the links.
	expect(links.map(link => link.href)).toEqual(Array(3).fill(`${href}?utm_source=gannet`));
	expect(screen.getByRole('img', { name: 'Link Icon' }).element().clientWidth).toBe(12);
	// An empty address has to leave a real button. The lookup also fails if one of the three links
	// has the role of a button.
	expect(screen.getByRole('button').element().hasAttribute('href')).toBe(false);
});

test('dialogs lie as high as the window says, unless they say it themselves', async () => {
	// Gives the inline z-index, which is an empty text when none is set. Each call unmounts what
	// it drew, so that the next one finds a single dialog.
	const zIndexOf = async (stackedElementsZIndex?: number, ownZIndex?: number) => {
		const screen = await render(
			<GannetComponentsProvider stackedElementsZIndex={stackedElementsZIndex}>
				<ConfirmationModal open data-testid="dialog" style={{ zIndex: ownZIndex }} />
			</GannetComponentsProvider>,
		);
		const { zIndex } = (screen.getByTestId('dialog').element() as HTMLElement).style;
		await screen.unmount();
		return zIndex;
	};
	expect(await zIndexOf()).toBe('');
	// Zero has the same outcome as no height at all: nothing is written into the style.
	expect(await zIndexOf(0)).toBe('');
	expect(await zIndexOf(20, 5)).toBe('5');
});

test('a text input with a default value keeps its text itself', async () => {
	const onChange = vi.fn();
	// The default value wins over `value`, and typed text stays although nobody hands it back as a
	// prop.
	const screen = await render(<TextInput label="Limit" defaultValue={5} value="ignored" onChange={onChange} />);
	const input = screen.getByLabelText('Limit');
	await expect.element(input).toHaveValue('5');
	await input.fill('57');
	await expect.element(input).toHaveValue('57');
	// Filling replaces the whole text in one go, hence one call and not one for each character.
	expect(onChange).toHaveBeenCalledOnce();
});

test('signal hooks stay the same record and call the newest callback', async () => {
	// A set tells objects apart by identity, so its size is the number of different records seen
	// over all renders.
	const seen = new Set<object>();
	const Signal = () => {
		const hooks = useSignalHooks();
		seen.add(hooks);
		return (
			<button type="button" onClick={() => hooks.onSignalOpen('slow-query')}>
				Open
			</button>
		);
	};
	const [first, second] = [vi.fn(), vi.fn()];
	const screen = await render(<GannetComponentsProvider onSignalOpen={first} children={<Signal />} />);
	await screen.rerender(<GannetComponentsProvider onSignalOpen={second} children={<Signal />} />);
	await screen.getByRole('button').click();
	// One record over both renders, no call of the first callback and the id passed to the second:
	// the record looks up its callback at the click, not when it is made.
	expect([seen.size, first.mock.calls.length, second.mock.lastCall]).toEqual([1, 0, ['slow-query']]);
});
