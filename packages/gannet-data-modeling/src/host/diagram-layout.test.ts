/*
 * Runs the real layout on four nodes of different heights, of which two are connected, and checks
 * relations between their places rather than exact coordinates.
 */
import { expect, test } from 'vitest';
import { diagramLayout } from '.';

test('nodes stand beside each other, connected ones from left to right', async () => {
	const nodes = ['a', 'b', 'c', 'd'].map((id, index) => ({ id, width: 100, height: 100 * (index + 1) }));
	const laidOut = await diagramLayout.layoutDiagram(nodes, [{ id: 'e', source: 'b', target: 'a' }]);
	const places = laidOut.map(({ id, position: { x, y } }, index) => ({ id, x, y, bottom: y + 100 * (index + 1) }));
	const [a, b] = places;
	expect(b && a && b.x + 100 < a.x).toBe(true);
	for (const one of places) {
		for (const other of places) {
			if (one.id >= other.id) continue;
			// Boxes are 100 wide, so two are apart when their left sides differ by at least that,
			// or when one ends above the other.
			const isApart = Math.abs(one.x - other.x) >= 100 || one.bottom <= other.y || other.bottom <= one.y;
			expect(isApart, `${one.id} and ${other.id}`).toBe(true);
		}
	}
});
