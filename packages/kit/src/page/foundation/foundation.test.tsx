/*
 * Tests the shared styling, settings, listeners, refs and element helpers in a browser, where
 * computed styles, focus and key events are real. Small components made inside the tests call the
 * hooks and write what they see into arrays, objects or the page, which the assertions then
 * compare. Some tests change things that outlive them, such as console.error, the timers or
 * elements on the body, and put them back at the end. An assertion that fails earlier skips that
 * step and can disturb the tests after it.
 */
import { createRef, type ReactNode, useRef } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import { pickChildrenOfTypes, textOfNode } from './elements';
import { useVerticalRoom } from './layout-hooks';
import { useBackdropClick, useDomListener } from './listener-hooks';
import { makeOnceLogger } from './once-logger';
import { Box, definePolymorphic, useHrefAwareTag } from './polymorph';
import {
	PalisadeProvider,
	useBaseFontSize,
	useDarkModeTheme,
	useMigrationSettings,
	useUsingKeyboard,
} from './provider';
import { useMergeRefs, useOwnOrForwardedRef } from './ref-hooks';
import { registerRipple } from './ripple';
import { css, cx } from './style-instance';
import { uniqueClassName } from './unique-class-name';
import { useControlledValue } from './value-hooks';

/**
 * The element has to be in the document to get a computed colour. The colour is read before
 * removal, because the computed style is live and would be empty afterwards.
 */
const colorOf = (className: string) => {
	const element = document.createElement('i');
	element.className = className;
	document.body.append(element);
	const { color } = getComputedStyle(element);
	element.remove();
	return color;
};

test('later classes win over earlier ones, and the page over the kit', () => {
	const red = css({ color: 'rgb(255, 0, 0)' });
	const blue = css({ color: 'rgb(0, 0, 255)' });
	// Equal declarations give the same class name, not a second one.
	expect(css({ color: 'rgb(255, 0, 0)' })).toBe(red);
	// The order of the arguments decides, not the order in which the classes were made. The third
	// call also shows that false is skipped and that an object key counts by its position.
	expect([cx(red, blue), cx(blue, red), cx(blue, false, { [red]: true })].map(colorOf)).toEqual([
		'rgb(0, 0, 255)',
		'rgb(255, 0, 0)',
		'rgb(255, 0, 0)',
	]);
	// The name of this class does not come from css, so cx has to keep it and let its rule win
	// over the kit's.
	const style = document.createElement('style');
	style.textContent = '.of-the-page { color: rgb(0, 128, 0) }';
	document.head.append(style);
	expect(colorOf(cx(red, 'of-the-page'))).toBe('rgb(0, 128, 0)');
	style.remove();
});

test('providers hand their settings on, and components can overrule the theme', async () => {
	// Filled during render, so each name holds what its probe saw last.
	const seen: Record<string, unknown> = {};
	const Probe = ({ name, darkMode }: { name: string; darkMode?: boolean }) => {
		const theme = useDarkModeTheme(darkMode);
		seen[name] = [theme.theme, useBaseFontSize(), useMigrationSettings().forceUseTopLayer];
		return <button type="button" onClick={() => theme.setDarkMode(!theme.darkMode)} title={name} />;
	};
	const Page = ({ darkMode }: { darkMode: boolean }) => (
		<PalisadeProvider darkMode={darkMode} baseFontSize={16} forceUseTopLayer>
			<Probe name="outer" />
			<Probe name="overruled" darkMode={false} />
			<PalisadeProvider darkMode={false} forceUseTopLayer={false}>
				<Probe name="inner" />
			</PalisadeProvider>
		</PalisadeProvider>
	);
	const page = await render(
		<>
			<Probe name="alone" />
			<Page darkMode />
		</>,
	);
	// Without a provider the values are light, 14 and false. The inner provider changes the theme
	// but inherits the font size of 16, and its false does not undo the top layer setting that the
	// outer one turned on.
	expect(seen).toEqual({
		alone: ['light', 14, false],
		outer: ['dark', 16, true],
		overruled: ['light', 16, true],
		inner: ['light', 16, true],
	});
	await page.getByTitle('outer').click();
	expect(seen.outer).toEqual(['light', 16, true]);
	// Going through false first makes the last render a real change of the prop, which the
	// provider has to follow.
	await page.rerender(<Page darkMode={false} />);
	await page.rerender(<Page darkMode />);
	expect(seen.outer).toEqual(['dark', 16, true]);
});

test('the keyboard counts as used from the first key that moves the focus', async () => {
	const Probe = () => <p>{String(useUsingKeyboard().usingKeyboard)}</p>;
	const { container } = await render(
		<PalisadeProvider>
			<PalisadeProvider>
				<Probe />
			</PalisadeProvider>
		</PalisadeProvider>,
	);
	const states = [container.textContent];
	await userEvent.click(document.body);
	states.push(container.textContent);
	await userEvent.keyboard('a');
	states.push(container.textContent);
	await userEvent.keyboard('{ArrowDown}');
	states.push(container.textContent);
	// It reads true before any input, turns false with the click, stays false after a letter,
	// which moves no focus, and is true again after the arrow key. The probe sits under two
	// providers and still sees the change.
	expect(states).toEqual(['true', 'false', 'false', 'true']);
});

test.each([
	{ allowPropagation: false, reached: [] },
	{ allowPropagation: true, reached: ['outside'] },
])('a click outside is noticed and, as told, goes on (%o)', async ({ allowPropagation, reached }) => {
	const callback = vi.fn();
	const clicked: string[] = [];
	const Page = () => {
		const [one, two] = [useRef<HTMLButtonElement>(null), useRef<HTMLButtonElement>(null)];
		useBackdropClick(callback, [one, two], { allowPropagation });
		// The third button gets no ref, so the hook cannot know it and counts a click on it as
		// outside.
		return ['one', 'two', 'outside'].map((name, index) => (
			<button key={name} type="button" ref={[one, two, null][index]} onClick={() => clicked.push(name)}>
				{name}
			</button>
		));
	};
	const page = await render(<Page />);
	for (const name of ['one', 'two']) await page.getByText(name).click();
	// Clicks on the two known buttons reach their own handlers and leave the callback alone.
	expect([callback.mock.calls.length, clicked]).toEqual([0, ['one', 'two']]);
	await page.getByText('outside').click();
	expect([callback.mock.calls.length, clicked.slice(2)]).toEqual([1, reached]);
	// When the click may not go on, the outside button does not take the focus either, so it stays
	// on the button clicked last.
	expect(document.activeElement?.textContent).toBe(allowPropagation ? 'outside' : 'two');
});

test('a listener calls the newest callback, and "once" a single time', async () => {
	const calls: string[] = [];
	const Page = ({ name }: { name: string }) => {
		useDomListener('keydown', () => calls.push(name));
		useDomListener('keydown', () => calls.push(`${name} once`), { enabled: 'once' });
		return null;
	};
	const page = await render(<Page name="first" />);
	await page.rerender(<Page name="second" />);
	await userEvent.keyboard('ab');
	await page.unmount();
	await userEvent.keyboard('c');
	// The second render comes before any key, so the first name never appears. The key a calls
	// both listeners, b only the lasting one, and c comes after unmounting and calls none.
	expect(calls).toEqual(['second', 'second once', 'second']);
});

test('an input keeps the value that nobody else keeps', async () => {
	const onChange = vi.fn();
	const Field = ({ value, initial }: { value?: string; initial?: string }) => {
		const input = useRef<HTMLInputElement>(null);
		const field = useControlledValue(value, onChange, initial);
		// Sets the value from code; the change handler must still receive an event whose target
		// holds the new value.
		return (
			<>
				<input ref={input} value={field.value} onChange={field.handleChange} />
				<button type="button" onClick={() => field.updateValue('set', input)} />
			</>
		);
	};
	const uncontrolled = await render(<Field initial="a" />);
	await uncontrolled.getByRole('textbox').fill('b');
	await expect.element(uncontrolled.getByRole('textbox')).toHaveValue('b');
	await uncontrolled.getByRole('button').click();
	await expect.element(uncontrolled.getByRole('textbox')).toHaveValue('set');
	expect(onChange.mock.lastCall?.[0].target.value).toBe('set');
	// The field began without a value and keeps its own, so a value that arrives later does not
	// take over.
	await uncontrolled.rerender(<Field value="late" initial="a" />);
	await expect.element(uncontrolled.getByRole('textbox')).toHaveValue('set');
	await uncontrolled.unmount();

	// The mock handler passes no new value back, so the typed letter does not stay.
	const controlled = await render(<Field value="kept" />);
	await userEvent.type(controlled.getByRole('textbox'), 'x');
	await expect.element(controlled.getByRole('textbox')).toHaveValue('kept');
});

test('a forwarded ref and a merged one follow the same element', async () => {
	const [forwarded, late] = [createRef<HTMLElement>(), createRef<HTMLElement>()];
	// Collects the ref of each render; the set made from it below has one entry, so the hook
	// returns the same object even when the forwarded ref changes.
	const own: { current: HTMLElement | null }[] = [];
	const Part = ({ to, tag }: { to: typeof forwarded; tag: 'i' | 'b' }) => {
		const ref = useOwnOrForwardedRef(to);
		own.push(ref);
		return <Box as={tag} ref={useMergeRefs([ref, null])} />;
	};
	const { container, rerender, unmount } = await render(<Part to={forwarded} tag="i" />);
	expect([forwarded.current, own[0]?.current]).toEqual([container.firstChild, container.firstChild]);
	// The new tag makes React replace the element while the forwarded ref changes too. The old ref
	// must be emptied and the new one must hold the new element.
	await rerender(<Part to={late} tag="b" />);
	expect([forwarded.current, late.current, late.current?.tagName]).toEqual([null, container.firstChild, 'B']);
	expect(new Set(own).size).toBe(1);
	await unmount();
	expect(late.current).toBeNull();
});

test('the larger side counts as room', async () => {
	// Has only the one method that the hook calls.
	const element = { getBoundingClientRect: () => ({ top: 100, bottom: 140 }) } as Element;
	const { result } = await renderHook(() => useVerticalRoom({ current: element }));
	// Above the element there are 100 pixels, below it the window height less 140. The lower side
	// wins in a window at least 240 high, and the default margin of 8 makes it 148.
	expect(result.current).toBe(window.innerHeight - 148);
});

test('an element is what it is asked to be, or a link when there is something to link to', async () => {
	const error = vi.spyOn(console, 'error').mockImplementation(() => {});
	// The last argument is the tag used when neither as nor href decides.
	const Tag = definePolymorphic(({ as, ...props }, ref) => {
		const { Component, rest } = useHrefAwareTag(as, props, 'button');
		return <Component ref={ref} {...rest} />;
	});
	const { container } = await render(
		<>
			<Tag />
			<Tag href="/docs" />
			<Tag as="section" href="/docs" />
			<Tag as="a" />
		</>,
	);
	// An explicit as wins over the href, so the section stays a section and keeps the attribute.
	expect([...container.children].map(element => [element.tagName, element.getAttribute('href')])).toEqual([
		['BUTTON', null],
		['A', '/docs'],
		['SECTION', '/docs'],
		['A', null],
	]);
	// Of the four elements only the link without a target is reported.
	expect(error).toHaveBeenCalledExactlyOnceWith(
		'PAL Polymorphic error',
		'Component received `as="a"`, but did not receive an `href` prop',
	);
	error.mockRestore();
});

test('reads nodes as text and picks children by name', () => {
	const error = vi.spyOn(console, 'error').mockImplementation(() => {});
	// The parts are Save, 2, all and an empty string for null; the blank that joining leaves at
	// the end is trimmed.
	expect(textOfNode(['Save', 2, <b key="b"> all </b>, null])).toBe('Save 2 all');
	const children: ReactNode = [<Box key="box" />, <b key="b" />];
	// No children means that none were dropped, so nothing is logged.
	expect(pickChildrenOfTypes(undefined, ['Box'])).toEqual([]);
	expect(error).not.toHaveBeenCalled();
	// The plain b element has no display name and is dropped, which logs the first message.
	expect(pickChildrenOfTypes(children, ['Box'])).toHaveLength(1);
	makeOnceLogger().error('another module');
	expect(error.mock.calls.map(([message]) => message)).toEqual(['Children must be one of: Box', 'another module']);
	error.mockRestore();
	// Asking twice for one name gives two classes. The exact numbers hold only if no earlier call
	// has used up 0000.
	expect([uniqueClassName('test'), uniqueClassName('test')]).toEqual(['pal-ui-test-0000', 'pal-ui-test-0001']);
});

test('a click on a registered element grows a disc from its place, which goes again', async () => {
	// With fake timers the disc stays until the clock is moved by hand.
	vi.useFakeTimers();
	const element = document.createElement('div');
	element.style.cssText = 'position: absolute; left: 10px; top: 20px; width: 100px; height: 40px';
	document.body.append(element);
	const unregister = registerRipple(element, { backgroundColor: 'rgb(1, 2, 3)' });
	const click = () => element.dispatchEvent(new MouseEvent('click', { bubbles: true, clientX: 30, clientY: 40 }));
	click();
	const disc = element.firstElementChild as HTMLElement;
	const { width, left, top, backgroundColor } = disc.style;
	// The click at 30, 40 lies 20 pixels inside the element on both axes, as its corner is at 10,
	// 20. A disc 100 wide centred there starts at 20 - 50 = -30.
	expect([width, left, top, backgroundColor]).toEqual(['100px', '-30px', '-30px', 'rgb(1, 2, 3)']);
	// A click on the disc itself bubbles to the element but must not grow a second one.
	disc.click();
	expect(element.childElementCount).toBe(1);
	vi.advanceTimersByTime(750);
	unregister();
	click();
	// Zero shows two things: the first disc was gone after 750 ms, and the click after
	// unregistering added none.
	expect(element.childElementCount).toBe(0);
	element.remove();
	vi.useRealTimers();
});
