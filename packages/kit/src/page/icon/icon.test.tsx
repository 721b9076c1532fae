/*
 * Tests the glyph set, the attributes a glyph puts on its svg, and the lookup by name in Icon.
 * They render in a browser, since the checks of shape and colour need real layout and computed
 * styles. Printed errors go to a shared spy that is reset before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { createGlyphComponent, type GlyphProps, isGlyphElement } from './create-glyph';
import { type GlyphName, glyphs } from './glyphs';
import { Icon } from './icon';

const printError = vi.spyOn(console, 'error');
beforeEach(() => {
	// The silent implementation is set after the reset, which would otherwise discard it.
	printError.mockReset().mockImplementation(() => {});
});

async function draw(props: GlyphProps & { glyph: GlyphName }) {
	const { container } = await render(<Icon {...props} />);
	return container.querySelector('svg');
}

test('every glyph draws itself in the colour of the text', async () => {
	const names = Object.keys(glyphs) as GlyphName[];
	// Adding or removing a glyph means changing this count.
	expect(names).toHaveLength(177);
	expect(names).toEqual(names.toSorted());
	const { container } = await render(names.map(name => <Icon key={name} glyph={name} />));
	const drawn = Array.from(container.querySelectorAll('svg'));
	// The limits differ so that a flat drawing, say 10 wide and 1 high, still passes.
	const isBlank = (svg: SVGSVGElement) => svg.getBBox().width < 2 || svg.getBBox().height < 1;
	expect(drawn.filter(isBlank)).toEqual([]);
	// Equal counts mean that no shape lacks the current colour; the roots don't add to the second
	// one, as their own fill is never currentColor.
	expect(container.querySelectorAll('svg > *')).toHaveLength(container.querySelectorAll('[fill=currentColor]').length);
	expect(printError).not.toHaveBeenCalled();
});

// An expected null means the attribute is absent. "XWithCircle" becomes "XWith Circle" because a
// space goes only between a small letter and a capital, and an empty title falls back to the
// generated label.
test.each<[GlyphProps & { glyph: GlyphName }, Record<string, string | null>]>([
	[{ glyph: 'Checkmark' }, { role: 'img', 'aria-label': 'Checkmark Icon', class: null, width: '16', fill: 'none' }],
	[{ glyph: 'XWithCircle', title: '' }, { 'aria-label': 'XWith Circle Icon' }],
	[
		{ glyph: 'LogIn', title: 'Sign in' },
		{ title: 'Sign in', 'aria-label': null },
	],
	[
		{ glyph: 'LogIn', title: 'Sign in', role: 'presentation' },
		{ title: null, alt: '', 'aria-hidden': 'true' },
	],
	[
		{ glyph: 'LogIn', 'aria-hidden': true },
		{ role: 'img', 'aria-label': 'Log In Icon', 'aria-hidden': 'true' },
	],
	[
		{ glyph: 'Stop', size: 'large' },
		{ width: '20', height: '20' },
	],
	[
		{ glyph: 'Stop', size: 12 },
		{ width: '12', height: '12' },
	],
])('%o', async (props, attributes) => {
	const svg = await draw(props);
	// If nothing was drawn the value is undefined rather than null, so even an expected absence
	// fails.
	for (const [name, value] of Object.entries(attributes)) expect(svg?.getAttribute(name), name).toBe(value);
});

test('the fill becomes the colour of the text', async () => {
	const svg = await draw({ glyph: 'Stop', fill: '#ff0000' });
	expect(svg && getComputedStyle(svg).color).toBe('rgb(255, 0, 0)');
	expect(svg?.getAttribute('fill')).toBe('none');
});

test('an unknown name draws nothing and suggests a similar one', async () => {
	expect(await draw({ glyph: 'log-in' as GlyphName })).toBeNull();
	// Every object inherits "constructor", so this fails if the lookup accepts more than the set's
	// own keys.
	expect(await draw({ glyph: 'constructor' as GlyphName })).toBeNull();
	expect(printError.mock.calls).toEqual([
		['Error in Icon', 'Could not find glyph named "log-in" in the icon set.', 'Did you mean "LogIn?"'],
		['Error in Icon', 'Could not find glyph named "constructor" in the icon set.', undefined],
	]);
});

test('glyphs are told from other elements', () => {
	const Own = createGlyphComponent('Own', () => <svg aria-hidden />);
	for (const glyph of [<Icon key="" glyph="X" />, <Own key="" />, Own, Icon]) expect(isGlyphElement(glyph)).toBe(true);
	for (const other of [<svg key="" aria-hidden />, null, 'X', () => null]) expect(isGlyphElement(other)).toBe(false);
});
