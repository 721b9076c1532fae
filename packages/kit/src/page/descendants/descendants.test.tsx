/*
 * Checks that registered items learn their index from their place in the list, and that
 * registering causes no needless renders. List publishes its getDescendants in a shared variable,
 * so a test can compare the registry with what the items show.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { makeDescendantsContext, useDescendantsRegistry, useRegisteredDescendant } from './descendants';

const context = makeDescendantsContext();
let renders = 0;

function Item({ name, ...props }: { name: string; index?: number }) {
	const { ref, index } = useRegisteredDescendant(context, null, { name, ...props });
	return (
		<i ref={ref}>
			{name}
			{index}{' '}
		</i>
	);
}

let getList: ReturnType<typeof useDescendantsRegistry>['getDescendants'];
function List({ names }: { names: string[] }) {
	const { Provider, getDescendants } = useDescendantsRegistry(context);
	getList = getDescendants;
	// Counts the renders of List alone, not those of its items.
	renders++;
	return (
		<Provider>
			{names.map(name => (
				<Item key={name} name={name} />
			))}
		</Provider>
	);
}

test('items know their place while others come, go and report', async () => {
	const { container, rerender } = await render(<List names={['b', 'd']} />);
	const texts = [container.textContent];
	// Inserts in the middle, then in front, removes from the middle and finally empties the list.
	for (const names of [['b', 'c', 'd'], ['a', 'b', 'c', 'd'], ['a', 'b', 'd'], []]) {
		await rerender(<List names={names} />);
		texts.push(container.textContent);
		expect(getList().map(({ props, index }) => [props?.name, index])).toEqual(names.map((name, i) => [name, i]));
	}
	expect(texts).toEqual(['b0 d1 ', 'b0 c1 d2 ', 'a0 b1 c2 d3 ', 'a0 b1 d2 ', '']);
});

test('reports alone render nobody again', async () => {
	const { rerender } = await render(<List names={['a', 'b']} />);
	const before = renders;
	// The rerender itself accounts for the one extra render.
	await rerender(<List names={['a', 'b']} />);
	expect(renders).toBe(before + 1);
});

// Without a provider the index is -1, unless the item brings its own.
test('an item may stand alone or number itself', async () => {
	const { container } = await render([<Item key="x" name="x" />, <Item key="y" name="y" index={5} />]);
	expect(container.textContent).toBe('x-1 y5 ');
});
