/*
 * Compares drawing the kit's components with inserting the same finished DOM without them. Both
 * sides add their elements to the page, force a layout and remove them again, so the difference is
 * what the components themselves cost.
 */
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { drawOnPage, plainCopy } from './bench-page';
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

/**
 * Ten copies of the twenty samples make the 200 components that the benchmark's name promises.
 * Reading the rectangle forces the browser to lay the page out at once, which puts that work
 * inside the measured time.
 */
function drawGallery() {
	const drawn = drawOnPage(Array.from({ length: 10 }, (_, index) => <Samples key={index} />));
	drawn.place.getBoundingClientRect();
	return drawn;
}

/**
 * One gallery is drawn before the measuring starts, only to serve as the pattern. It is cloned
 * while it still stands on the page and then removed, so that it does not weigh on either side.
 */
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
