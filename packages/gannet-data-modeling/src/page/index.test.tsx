/*
 * Runs the whole tab in a browser, with a fake data service, a fake host and storage in memory,
 * and then checks the exported picture pixel by pixel. Most tests go through open(), which hands
 * back the map of files, so that they can read what was saved or change it behind the program's
 * back. Saving happens some time after an action, which is why stored edits are polled for and not
 * read once.
 */
import { FakeDataService } from '@gannet/data-service-types';
import { serve } from '@gannet/ferrule-ipc';
import { renderTestWindow } from '@gannet/gannet-collection/test';
import { expectAccessible, setSystemTheme } from '@gannet/gannet-components/test';
import { type SchemaSampler, schemaSamplerName } from '@gannet/gannet-schema';
import { createMemoryBackend } from '@gannet/my-queries-storage/test';
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { diagramLayoutName } from '..';
import { DataModelingWorkspace } from '.';
import { captureDiagram } from './canvas/capture-diagram';
import { getNodeSize } from './canvas/node-size';
import type { DiagramEdge, DiagramNode } from './canvas/records';
import { DataModelStorageProvider } from './storage';
import { FileDataModelStorage } from './storage/file-data-model-storage';

/**
 * The keys are namespaces, as the sampler is asked for them.
 */
const schemas: Record<string, object> = {
	'shop.customers': { _id: { bsonType: 'objectId' }, name: { bsonType: 'string' } },
	'shop.orders': {
		_id: { bsonType: 'objectId' },
		customer: { bsonType: 'object', properties: { id: { bsonType: 'objectId' } } },
	},
};

function createSampler(): SchemaSampler {
	const sampled: string[] = [];
	return {
		// The id is the index of the namespace in the list: push gives the new length, so the
		// first sample gets 0. Samples may therefore overlap, and formatSchema still finds the
		// right one.
		sampleSchema: async (_id, ns) => ({ id: sampled.push(ns) - 1, metadata: {} as never }),
		readSchema: async () => (async function* () {})(),
		async formatSchema(id) {
			return (async function* () {
				yield JSON.stringify({ $jsonSchema: { bsonType: 'object', properties: schemas[sampled[id] ?? ''] } });
			})();
		},
		releaseSchema: async () => {},
	};
}

async function open(files = new Map<string, string>()) {
	const screen = await renderTestWindow({
		workspaces: [DataModelingWorkspace],
		serveHost(page) {
			serve(page, schemaSamplerName, createSampler());
			serve(page, diagramLayoutName, {
				// Steps of 400 leave a gap between nodes that are 256 wide, so none covers
				// another.
				layoutDiagram: async nodes => nodes.map(({ id }, index) => ({ id, position: { x: index * 400, y: 0 } })),
			});
		},
		services: tabs => <DataModelStorageProvider backend={createMemoryBackend(files)}>{tabs}</DataModelStorageProvider>,
		tabs: [{ type: 'Data Modeling' }],
		dataService: new FakeDataService({ shop: { customers: {}, orders: {}, 'system.views': {} }, admin: {} }),
		connection: { favorite: { name: 'Prod' } },
	});
	const button = (name: string) => screen.getByRole('button', { name, exact: true });
	const node = (name: string) => screen.getByRole('group', { name, exact: true });
	return { screen, files, button, node };
}

// The edit type "Paint" stands for one that this program doesn't know. The file has to keep its
// exact text, even when something tries to save under the same id.
test('a diagram that a newer version of the program has changed is told, and isn’t overwritten', async () => {
	const files = new Map([['DataModelDescriptions/a.json', '{"edits": [{"type": "Paint"}]}']]);
	const { screen } = await open(files);
	await expect.element(screen.getByText('A saved diagram can’t be read')).toBeVisible();
	const storage = new FileDataModelStorage(createMemoryBackend(files));
	await expect(storage.save({ id: 'a' } as never)).rejects.toThrow('edits');
	expect([...files.values()]).toEqual(['{"edits": [{"type": "Paint"}]}']);
});

test('a diagram is made, changed and exported by keyboard, and everybody can use it', async () => {
	const { screen, files, button, node } = await open();
	await expect.element(button('Generate diagram')).toBeVisible();
	await expectAccessible('welcome');
	await button('Generate diagram').click();
	const name = screen.getByLabelText('New data model name');
	await name.click();
	// Enter comes while the name is still empty, and the dialog has to stay at this step, as the
	// field is filled next.
	await userEvent.keyboard('{Enter}');
	await name.fill('Shop');
	await userEvent.keyboard('{Enter}');
	await screen.getByRole('combobox', { name: 'Select connection' }).click();
	await expect.element(screen.getByRole('option')).toHaveTextContent('ProdActive');
	await userEvent.keyboard('{ArrowDown}{Enter}');
	await button('Next').click();
	await expect.element(screen.getByRole('textbox', { name: 'Select database' })).toHaveFocus();
	await screen.getByRole('combobox', { name: 'Select database' }).click();
	await screen.getByRole('option', { name: 'shop' }).click();
	await button('Next').click();
	await expect.element(screen.getByText('2/2 total collections selected.')).toBeVisible();
	await expectAccessible('collections');
	await screen.getByRole('searchbox', { name: 'Search collections' }).fill('cust');
	// Enter in the search must not send the form: the next line still needs the dialog with its
	// list.
	await userEvent.keyboard('{Enter}');
	await screen.getByRole('dialog').getByText('customers').click();
	await expect.element(screen.getByText('1/2 total collections selected.')).toBeVisible();
	// A lone parenthesis isn't a valid regular expression, so a search that compiled it as it
	// stands would throw.
	await screen.getByRole('searchbox', { name: 'Search collections' }).fill('(');
	(screen.getByRole('checkbox', { name: 'Select all' }).element() as HTMLElement).click();
	await button('Generate').click();

	// The text runs together without spaces: the title, then name and type of each row, with the
	// nested id after its parent customer.
	await expect.element(node('orders')).toHaveTextContent('orders_idobjectIdcustomerobjectidobjectId');
	await expect.element(screen.getByRole('tab', { name: 'Shop' })).toBeVisible();
	// Before the first save there is no file, and the empty object makes getEdits give undefined,
	// so that the poll goes on.
	const getStored = () => JSON.parse([...files.values()][0] ?? '{}');
	const getEdits = () =>
		getStored()
			.edits?.map(({ type }: { type: string }) => type)
			.join();
	await expect.poll(getEdits).toBe('SetModel');

	(node('orders').element() as HTMLElement).focus();
	await userEvent.keyboard('{Enter}');
	// The key goes down three times before it is let go, and that has to be stored as one move,
	// not three.
	await userEvent.keyboard('{ArrowRight>3/}');
	await expect.poll(getEdits).toBe('SetModel,MoveCollection');
	await button('Add relationship manually').click();
	const choose = async (field: string, option: string) => {
		await screen.getByRole('combobox', { name: field }).click();
		await screen.getByRole('option', { name: option, exact: true }).click();
	};
	await choose('Local field', 'customer.id');
	await choose('Foreign collection', 'customers');
	await choose('Foreign field', '_id');
	const edge = () => document.querySelector('.react-flow__edge');
	// Both ends have to show the marker for one, hence 2.
	await expect.poll(() => edge()?.querySelectorAll('[data-marker=one]').length).toBe(2);
	// Two edits from before, one for the new relationship and one for each of the three choices
	// make 6.
	await expect.poll(() => getStored().edits?.length).toBe(6);
	await expectAccessible('relationship');
	await setSystemTheme('dark');
	await expectAccessible('relationship in the dark');

	const nameField = screen.getByLabelText('Name');
	const getLastName = () => getStored().edits?.at(-1).relationship.name;
	// The field has the focus but no new text, so this Undo must take back the last choice and
	// leave 5 edits, without adding one for the name.
	await nameField.click();
	await button('Undo').click();
	await expect.poll(() => getStored().edits?.length).toBe(5);
	await nameField.fill('buyer');
	// Leaving the field for the button stores the name first. The last edit then has to be the new
	// name, and not the undone choice brought back on top of it.
	await button('Redo').click();
	await expect.poll(getLastName).toBe('buyer');

	// Whatever ends the field gets the focus, and Undo takes back the name alone.
	await nameField.fill('payer');
	await userEvent.keyboard('{Tab}');
	await expect.element(button('Delete reference')).toHaveFocus();
	await nameField.fill('owner');
	await screen.getByRole('combobox', { name: 'Local field' }).click();
	await expect.element(screen.getByRole('combobox', { name: 'Local field' }).getByRole('textbox')).toHaveFocus();
	await userEvent.keyboard('{Escape}');
	// This name is still in the field when Undo is clicked. It becomes an edit and is taken back
	// at once, which shows "owner"; the second Undo shows "payer".
	await nameField.fill('lost');
	for (const name of ['owner', 'payer']) {
		await button('Undo').click();
		await expect.element(nameField).toHaveValue(name);
		await expect.poll(getLastName).toBe(name);
	}
	await button('Delete reference').click();
	// The button that had the focus goes away with the relationship. The focus has to land
	// somewhere else than on the body, or keyboard users would lose their place.
	await expect.poll(() => [edge(), document.activeElement === document.body]).toEqual([null, false]);
	await button('Export').click();
	await expect.element(screen.getByText('PNG', { exact: true })).toBeVisible();
	await expectAccessible('export');
});

// The damaged file lies beside two good ones from the start. It must neither keep them from the
// list nor be removed with them.
test('stored diagrams are found, renamed and deleted; damaged ones do no harm', async () => {
	const now = '2027-01-01T10:00:00.000Z';
	const files = new Map([['DataModelDescriptions/damaged.json', '{']]);
	// The index fills the last digit of a UUID, so it has to stay below 10.
	const createId = (index: number) => `00000000-0000-4000-8000-00000000000${index}`;
	for (const [index, database] of ['shop', 'crm'].entries()) {
		const collection = {
			ns: `${database}.a`,
			jsonSchema: { bsonType: 'object' },
			indexes: [],
			displayPosition: [0, 0],
		};
		const model = { collections: [collection], relationships: [] };
		const edits = [{ id: createId(index), timestamp: now, type: 'SetModel', model }];
		const record = {
			id: `${index}`,
			name: `Model ${index}`,
			connectionId: null,
			edits,
			createdAt: now,
			updatedAt: now,
		};
		files.set(`DataModelDescriptions/${index}.json`, JSON.stringify(record));
	}
	const { screen, button } = await open(files);
	const cards = screen.getByRole('gridcell');
	// The first seven characters are just the name, such as "Model 0"; the rest of the card
	// doesn't matter here.
	await expect.poll(() => cards.elements().map(card => card.textContent?.slice(0, 7))).toEqual(['Model 0', 'Model 1']);
	await expectAccessible('list');
	await setSystemTheme('dark');
	await expectAccessible('list in the dark');
	const search = screen.getByRole('searchbox', { name: 'Search diagrams' });
	// No name contains "crm". The card is found by the database of its collection, crm.a.
	await search.fill('crm');
	await expect.element(cards).toHaveTextContent('Model 1');
	await search.fill('xyz');
	await expect.element(screen.getByText('No results found.')).toBeVisible();
	// The next action looks for "Model 1" with this text still in the search, so a broken pattern
	// must not hide the cards.
	await search.fill('(');

	const act = async (name: string, action: string) => {
		await screen.getByRole('gridcell', { name }).getByRole('button', { name: 'Show actions' }).click();
		await screen.getByRole('menuitem', { name: action }).click();
	};
	await act('Model 1', 'Rename');
	await screen.getByRole('textbox', { name: 'Name' }).fill('People');
	await userEvent.keyboard('{Enter}');
	await expect.element(screen.getByRole('gridcell', { name: 'People' })).toBeVisible();
	await act('People', 'Delete');
	// The loop below deletes "People" again, which works only if Cancel has kept it.
	await button('Cancel').click();
	for (const name of ['People', 'Model 0']) {
		await act(name, 'Delete');
		await button('Confirm').click();
	}
	await expect.element(screen.getByText('Visualize your Data Model', { exact: true })).toBeVisible();
	await expect.poll(() => document.activeElement).not.toBe(document.body);
	// Both records are gone from storage, and the file that couldn't be read is still there.
	expect([...files.keys()]).toEqual(['DataModelDescriptions/damaged.json']);
});

// One collection has far more fields than a node shows, and the others start 9000 pixels to either
// side, out of view.
test('an open diagram follows other copies of the program; all of it can be reached by keyboard', async () => {
	const now = '2027-01-01T10:00:00.000Z';
	const createId = (index: number) => `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`;
	const ids = Array.from({ length: 4000 }, (_, index) => [`id${index}`, { bsonType: 'string' }]);
	const collections = Array.from({ length: 3 }, (_, index) => ({
		ns: `shop.c${index}`,
		jsonSchema: { bsonType: 'object', properties: index ? {} : Object.fromEntries(ids) },
		indexes: [],
		displayPosition: [[0, -9000, 9000][index], 0],
	}));
	const edits: object[] = [
		{ id: createId(0), timestamp: now, type: 'SetModel', model: { collections, relationships: [] } },
	];
	// The record holds the edits array itself, not a copy. An edit pushed later is therefore in
	// the text when the record is stringified again.
	const record = { id: '1', name: 'Shop 1.2', connectionId: null, edits, createdAt: now, updatedAt: now };
	const path = 'DataModelDescriptions/1.json';
	const files = new Map([[path, JSON.stringify(record)]]);
	const { screen, button, node } = await open(files);
	await screen.getByRole('gridcell', { name: 'Shop 1.2' }).click();
	// A node shows at most 120 of the 4000 fields, id0 to id119, and its last row counts the other
	// 3880.
	await expect.element(node('c0')).toHaveTextContent('id119string… 3,880 more fields');
	// The model that a diagram starts with is its first edit, and it can't be undone.
	await expect.element(button('Undo')).toHaveAttribute('aria-disabled', 'true');

	edits.push({ id: createId(1), timestamp: now, type: 'MoveCollection', ns: 'shop.c1', newPosition: [300, 0] });
	files.set(path, JSON.stringify(record));
	// The file was changed without the program's storage, so nothing tells the page. The focus
	// event makes it read the open diagram again, and the added move can then be undone.
	window.dispatchEvent(new Event('focus'));
	await expect.element(button('Undo')).not.toHaveAttribute('aria-disabled');

	// The point lies in the title, which is 36 pixels high.
	await node('c0').click({ position: { x: 20, y: 10 } });
	// Nodes out of view aren't in the document, so the browser alone couldn't move the focus to
	// this one. Tab has to bring it in.
	await expect.element(node('c2')).not.toBeInTheDocument();
	await userEvent.keyboard('{Tab}');
	await expect.element(node('c2')).toBeInTheDocument();

	let saved: HTMLAnchorElement | undefined;
	// The link is kept instead of followed, so that no download starts. Anchors inherit click from
	// HTMLElement, and deleting this property afterwards uncovers the inherited method again.
	HTMLAnchorElement.prototype.click = function () {
		saved = this;
	};
	onTestFinished(() => void Reflect.deleteProperty(HTMLAnchorElement.prototype, 'click'));
	await button('Export').click();
	await screen.getByRole('dialog').getByText('JSON', { exact: true }).click();
	await screen.getByRole('dialog').getByRole('button', { name: 'Export' }).click();
	// The dot in the name must not be taken for the start of a file extension.
	await expect.poll(() => saved?.download).toBe('Shop 1.2.json');
});

test('the picture holds every collection and every marker', async () => {
	// XML allows neither of the two control codes in the title, and an ampersand has to be escaped
	// there. A picture made by way of SVG text wouldn't load with them left as they are.
	const createNode = (id: string, x: number, y: number): DiagramNode => ({
		id,
		type: 'collection',
		position: { x, y },
		title: `${id} & \u0001\uffff`,
		fields: [{ name: 'a', type: 'int', depth: 0, glyphs: [] }],
		selected: false,
	});
	const nodes = [createNode('a', -500, 30), createNode('b', 100, -200), createNode('c', 900, 400)];
	const createEdge = (source: string, target: string): DiagramEdge => ({
		id: source + target,
		source,
		target,
		selected: false,
		sourceRow: -1,
		targetRow: 0,
		markerStart: 'one',
		markerEnd: 'many',
	});
	// The second edge leads from "c" to itself, so both of its ends are on the right side.
	const picture = await captureDiagram(nodes, [createEdge('a', 'b'), createEdge('c', 'c')]);
	const image = await createImageBitmap(picture);
	const margin = 48;
	// The nodes span 1400 by 600 from corner to corner, plus one node of 256 by 64 (36 for the
	// title, 20 for one row, 8 below). With margins and two pixels for each unit that makes 3504
	// by 1520.
	expect([image.width, image.height]).toEqual([2 * (1400 + 256 + 2 * margin), 2 * (600 + 64 + 2 * margin)]);
	const context = new OffscreenCanvas(image.width, image.height).getContext('2d');
	context?.drawImage(image, 0, 0);
	/** Whether anything is drawn in this area of the diagram. */
	const isDrawn = (x: number, y: number, width: number, height: number) => {
		// Diagram coordinates start at -500 and -200, the smallest of the nodes. The left edge of
		// "a" thus comes to 48, the margin, and to pixel 96.
		const place = [x + 500 + margin, y + 200 + margin, width, height].map(value => 2 * value);
		const { data = [] } = context?.getImageData(...(place as [number, number, number, number])) ?? {};
		// One dark channel is enough, and alpha counts as a channel. A transparent background
		// would therefore count as drawn, so the check of an empty area below also needs a light,
		// opaque one.
		return data.some(value => value < 160);
	};
	for (const node of nodes) {
		const { x, y } = node.position;
		const { width, height } = getNodeSize(node);
		expect(isDrawn(x + 5, y + 8, 30, 20), `title of ${node.id}`).toBe(true);
		// The area reaches from 36 to 56 below the top of the node, which is exactly its one row.
		expect(isDrawn(x + width - 40, y + height - 28, 30, 20), `type in ${node.id}`).toBe(true);
	}
	// The bar beside "a", the crow's foot beside "b", and the edge from "c" round to itself
	expect(isDrawn(-500 + 256 + 6, 30 + 11, 4, 3)).toBe(true);
	// The edge arrives at -154, the middle of the first row, and this area spans -160 to -156. The
	// line alone would miss it; the upper stroke of the marker crosses it.
	expect(isDrawn(100 - 6, -200 + 40, 5, 4)).toBe(true);
	// The edge leaves at 418 and comes back at 446, turning 28 to the right of the node, at 1184.
	// The area, 1176 to 1191 across and 425 to 435 down, lies over that upright part.
	expect(isDrawn(900 + 256 + 20, 400 + 25, 15, 10)).toBe(true);
	expect(isDrawn(500, 200, 50, 50)).toBe(false);
	// Whatever was put into the document to make the picture has to be gone again.
	expect(document.querySelector('.react-flow')).toBe(null);
});
