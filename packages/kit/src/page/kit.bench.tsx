import { type Benchmark, compare } from '@gannet/gannet-bench';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import {
	Badge,
	Banner,
	Body,
	Button,
	Card,
	Checkbox,
	Code,
	H3,
	Icon,
	IconButton,
	InlineCode,
	Link,
	Option,
	PalisadeProvider,
	ParagraphSkeleton,
	SegmentedControl,
	SegmentedControlOption,
	Select,
	Tab,
	Tabs,
	TextArea,
	TextInput,
	Tooltip,
} from './index';
import { plainCopy } from './plain-dom';

/** Twenty components, as a page has them. */
const Samples = () => (
	<>
		<H3>Title</H3>
		<Body>Text</Body>
		<Link href="#link">Link</Link>
		<InlineCode>find()</InlineCode>
		<Icon glyph="Beaker" />
		<Badge>New</Badge>
		<Banner>Message</Banner>
		<Card>Card</Card>
		<ParagraphSkeleton />
		<Button variant="primary">Save</Button>
		<IconButton aria-label="Refresh">
			<Icon glyph="Refresh" />
		</IconButton>
		<Tooltip trigger={<Button>Help</Button>}>Explanation</Tooltip>
		<TextInput label="Name" />
		<TextArea label="Notes" />
		<Checkbox label="Keep" />
		<Select label="Order">
			<Option>Ascending</Option>
			<Option>Descending</Option>
		</Select>
		<SegmentedControl aria-label="View" defaultValue="list">
			<SegmentedControlOption value="list">List</SegmentedControlOption>
			<SegmentedControlOption value="table">Table</SegmentedControlOption>
		</SegmentedControl>
		<Tabs aria-label="Collection">
			<Tab name="Documents">Documents</Tab>
			<Tab name="Indexes">Indexes</Tab>
		</Tabs>
		<Code language="json">{'{ "name": "Ada" }'}</Code>
		<Icon glyph="Warning" title="Warning" />
	</>
);

/** Draws 200 components; the returned function takes them away again. */
function drawGallery() {
	const place = document.body.appendChild(document.createElement('div'));
	const root = createRoot(place);
	flushSync(() =>
		root.render(
			<PalisadeProvider>
				{Array.from({ length: 10 }, (_, index) => (
					<Samples key={index} />
				))}
			</PalisadeProvider>,
		),
	);
	place.getBoundingClientRect();
	return {
		place,
		remove() {
			root.unmount();
			place.remove();
		},
	};
}

async function measureDrawing() {
	const { place, remove } = drawGallery();
	const pattern = place.cloneNode(true) as HTMLElement;
	remove();
	return compare(
		() => drawGallery().remove(),
		() => {
			const plain = plainCopy(pattern);
			document.body.append(plain);
			plain.getBoundingClientRect();
			plain.remove();
		},
	);
}

export default [
	{ name: 'kit: draw a gallery of 200 components', against: 'the same DOM by hand', aim: 6, run: measureDrawing },
] satisfies Benchmark[];
