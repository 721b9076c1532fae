interface NamedTreeRow {
	id: string;
	type: string;
	/** Of the topmost rows it is 1. */
	level: number;
	name: string;
	/** How many rows stand beside each other here, and which of them this is. */
	setSize: number;
	posInSet: number;
	/** Undefined on what can't be expanded now. */
	isExpanded?: boolean;
}

/** What a tree shows in one line. Placeholders of what is to come are passed over by the keyboard. */
export type TreeRow = NamedTreeRow | { id: string; type: 'placeholder'; level: number };
export type NamedRow<Row> = Extract<Row, { name: string }>;

export const isNamed = <Row extends TreeRow>(row: Row | undefined): row is NamedRow<Row> =>
	row !== undefined && row.type !== 'placeholder';

interface KeyAction<Row> {
	/** Gets the focus. */
	target?: NamedRow<Row>;
	/** Are expanded, or collapsed if they were. */
	toggled?: NamedRow<Row>[];
}

/** What a key does on the row at the index, or undefined when it isn't one of the tree's keys. */
export function findKeyAction<Row extends TreeRow>(
	rows: readonly Row[],
	index: number,
	key: string,
): KeyAction<Row> | undefined {
	const row = rows[index];
	if (!isNamed(row)) return undefined;
	const { level, isExpanded } = row;
	const above = rows.slice(0, index);
	const below = rows.slice(index + 1);
	switch (key) {
		case 'Home':
			return { target: rows.find(isNamed) };
		case 'End':
			return { target: rows.findLast(isNamed) };
		case 'ArrowDown':
			return { target: below.find(isNamed) };
		case 'ArrowUp':
			return { target: above.findLast(isNamed) };
		case 'ArrowRight': {
			if (isExpanded === false) return { toggled: [row] };
			const next = below.find(isNamed);
			return { target: next && next.level > level ? next : undefined };
		}
		case 'ArrowLeft':
			if (isExpanded) return { toggled: [row] };
			return { target: above.filter(isNamed).findLast(other => other.level < level) };
		case '*': {
			const isOutside = (other: Row) => other.level < level;
			const end = below.findIndex(isOutside);
			const family = [
				...above.slice(above.findLastIndex(isOutside) + 1),
				row,
				...below.slice(0, end < 0 ? undefined : end),
			];
			return { toggled: family.filter(isNamed).filter(other => other.level === level && other.isExpanded === false) };
		}
	}
	if (!/^\p{L}$/u.test(key)) return undefined;
	const letter = key.toLowerCase();
	return { target: [...below, ...above].filter(isNamed).find(({ name }) => name.toLowerCase().startsWith(letter)) };
}
