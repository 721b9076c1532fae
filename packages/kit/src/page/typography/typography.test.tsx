/*
 * Renders the typography components in a real browser and checks the elements and computed styles
 * that come out, so that the order in which classes are joined is tested along with their values.
 * Tables cover sizes and link targets, while single tests cover inheritance from providers and the
 * wrapping of code.
 */
import type { ReactNode } from 'react';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { PalisadeProvider, TypographyProvider } from '../foundation/provider';
import { InlineCode, InlineKeyCode } from './inline-code';
import { Link } from './link';
import { Body, Description, ErrorText, H1, Label, Overline } from './typography';

/**
 * Expects the node to render one outer element. Providers around a text work as long as they add
 * no element of their own.
 */
async function draw(node: ReactNode) {
	const { container } = await render(node);
	const element = container.firstElementChild as HTMLElement;
	return { element, style: getComputedStyle(element) };
}

// The last column reads font size, line height, weight. A base size of 14 gives 13px like the
// default, and a list turns the description into a `div`, since a `p` can't hold one.
test.each<[ReactNode, string, string]>([
	[<Body key="">Text</Body>, 'P', '13px/20px 400'],
	[<Body key="" baseFontSize={14} />, 'P', '13px/20px 400'],
	[<Body key="" baseFontSize={16} weight="bold" as="div" />, 'DIV', '16px/28px 700'],
	[<Label key="" htmlFor="field" baseFontSize={16} />, 'LABEL', '16px/20px 700'],
	[<Description key="">Text</Description>, 'P', '13px/20px 400'],
	[<Description key="" children={<ul />} />, 'DIV', '13px/20px 400'],
	[<H1 key="">Title</H1>, 'H1', '48px/64px 400'],
	[<Overline key="" />, 'DIV', '12px/20px 700'],
	[<InlineCode key="" baseFontSize={16} />, 'CODE', '15px/20px 400'],
	[<InlineKeyCode key="" baseFontSize={16} />, 'CODE', '15px/24px 400'],
])('element and size %#', async (node, tag, font) => {
	const { element, style } = await draw(node);
	expect([element.tagName, `${style.fontSize}/${style.lineHeight} ${style.fontWeight}`]).toEqual([tag, font]);
});

test('texts follow the size and the theme of the provider, and their own class wins', async () => {
	const { style: error } = await draw(
		<TypographyProvider baseFontSize={16}>
			<ErrorText>Wrong</ErrorText>
		</TypographyProvider>,
	);
	// Body text of this size would have lines of 28px; texts of form fields keep 20px.
	expect([error.fontSize, error.lineHeight]).toEqual(['16px', '20px']);
	const { style: dark } = await draw(
		<PalisadeProvider darkMode>
			<Body />
		</PalisadeProvider>,
	);
	expect(dark.color).toBe('rgb(232, 237, 235)');
});

test.each<[string, ReactNode, string, (string | null)[], boolean]>([
	['relative', <Link key="" href="/docs" />, 'A', ['_self', null], false],
	['same host', <Link key="" href={`${location.origin}/docs`} />, 'A', ['_self', null], false],
	['other host', <Link key="" href="https://veltodb.example" />, 'A', ['_blank', 'noopener noreferrer'], true],
	[
		'marked off',
		<Link key="" href="https://veltodb.example" hideExternalIcon />,
		'A',
		['_blank', 'noopener noreferrer'],
		false,
	],
	['target given', <Link key="" href="/docs" target="_blank" />, 'A', ['_blank', null], true],
	['no address', <Link key="" />, 'SPAN', [null, null], false],
])('where a link opens: %s', async (_, node, tag, attributes, hasIcon) => {
	const { element } = await draw(node);
	expect(element.tagName).toBe(tag);
	// A `null` stands for an attribute that isn't there at all, not for an empty one.
	expect([element.getAttribute('target'), element.getAttribute('rel')]).toEqual(attributes);
	expect(element.querySelector('svg') !== null).toBe(hasIcon);
});

test('short code stays on one line, linked code is wrapped in its link', async () => {
	// The character takes two UTF-16 units, so thirty of them have a `length` of 60. They stay on
	// one line only because code points are counted.
	const whiteSpace = async (length: number) =>
		(await draw(<InlineCode>{'𝄞'.repeat(length)}</InlineCode>)).style.whiteSpace;
	expect([await whiteSpace(30), await whiteSpace(31)]).toEqual(['nowrap', 'normal']);
	const { element } = await draw(<InlineCode href="/docs">find</InlineCode>);
	expect(element.tagName).toBe('A');
	// The inner `code` must show the link's colour, which holds only while the link colours come
	// after the code colours in the class list.
	expect(getComputedStyle(element.firstElementChild as Element).color).toBe('rgb(1, 107, 248)');
});
