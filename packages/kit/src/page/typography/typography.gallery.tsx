/*
 * Shows the typography components as named examples, in a default export whose values are
 * components. The same set of texts serves twice, once with the default size and once inside a
 * provider with a base size of 16, so that the two sizes can be compared.
 */
import { PalisadeProvider } from '../foundation/provider';
import { InlineCode, InlineKeyCode } from './inline-code';
import { Link } from './link';
import { Body, Description, Disclaimer, ErrorText, H1, H2, H3, Label, Overline, Subtitle } from './typography';

const Texts = () => (
	<>
		<Body>
			Running text with <strong>bold</strong> words
		</Body>
		<Body weight="medium">Medium text</Body>
		<Label htmlFor="field">Label</Label>
		<Label htmlFor="field" disabled>
			Label of a disabled field
		</Label>
		<Description>Description</Description>
		<Description disabled>Description of a disabled field</Description>
		<ErrorText>Error text</ErrorText>
		<Disclaimer>Disclaimer</Disclaimer>
		<Body>
			Press <InlineKeyCode>Ctrl</InlineKeyCode> and read <InlineCode>db.people.find()</InlineCode> or{' '}
			<InlineCode href="#code">db.people.find()</InlineCode>
		</Body>
	</>
);

export default {
	Headings: () => (
		<>
			<H1>Heading 1</H1>
			<H2>Heading 2</H2>
			<H3>Heading 3</H3>
			<Subtitle as="h4">Subtitle</Subtitle>
			<Overline>Overline</Overline>
		</>
	),
	'Text, small': Texts,
	'Text, large': () => (
		<PalisadeProvider baseFontSize={16}>
			<Texts />
		</PalisadeProvider>
	),
	// React writes a bare `data-hover` or `data-focus` as the value `true`, which is what the
	// link's selectors match, so these states show without any interaction.
	Links: () => (
		<Body as="div">
			<Link href="#here">Within the page</Link>
			<br />
			<Link href="https://veltodb.example">To another host</Link>
			<br />
			<Link href="#here" data-hover arrowAppearance="hover">
				Hovered, with an arrow
			</Link>
			<br />
			<Link href="#here" data-focus arrowAppearance="persist">
				Focused, always with an arrow
			</Link>
			<br />
			<Link>Not a link</Link>
		</Body>
	),
};
