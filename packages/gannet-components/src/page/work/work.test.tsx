/*
 * Checks the list of work that would be lost from two sides: entries put on it directly with
 * protectWork, and entries that components hold through useProtectedWork. The list is shared by
 * the whole module, so both tests end by releasing what they added and finding it empty.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { findWork, protectWork, useProtectedWork, WorkPlace } from './work';

test('work is named to who ends its place or the window, once, for as long as there is some', async () => {
	let isRunning = true;
	const releases = [
		protectWork(() => isRunning && 'the script', 'tab'),
		protectWork(place => place !== 'tab' && 'the import'),
		protectWork(place => place !== 'tab' && 'the import'),
	];
	expect(findWork('tab')).toEqual(['the script']);
	expect(findWork('connection')).toEqual(['the import']);
	// Both imports give the same words, so the set in findWork names them once. Without a place
	// the script is asked too, as its own place then stands in for the missing one.
	expect(findWork()).toEqual(['the script', 'the import']);
	isRunning = false;
	expect(findWork('tab')).toEqual([]);
	for (const release of releases) release();
	expect(findWork()).toEqual([]);
});

test('a component names its latest work for the tab around it, or for the window alone', async () => {
	const Editor = ({ text }: { text: string }) => {
		useProtectedWork(() => text !== '' && text);
		return null;
	};
	const draw = (text: string) => (
		<>
			<WorkPlace value="tab">
				<Editor text={text} />
			</WorkPlace>
			<Editor text="outside" />
		</>
	);
	const screen = await render(draw('first'));
	// The new text reaches the list through a ref, without a new entry.
	await screen.rerender(draw('second'));
	expect(findWork('tab')).toEqual(['second']);
	expect(findWork()).toEqual(['second', 'outside']);
	await screen.rerender(draw(''));
	expect(findWork('tab')).toEqual([]);
	await screen.unmount();
	expect(findWork()).toEqual([]);
});
