/*
 * Examples of the table for the gallery: one put together by hand from plain rows, and one drawn
 * from a model with nested records, expanded content and a selected row. The model example passes
 * its expansion and selection as fixed state, so they stay as they are shown here.
 */
import { Badge } from '../badge/badge';
import { Cell } from './cell';
import { HeaderCell } from './header-cell';
import { ModelTable } from './model-table';
import { Row } from './row';
import { HeaderRow, Table, TableBody, TableHead } from './table';
import { type TableRecord, usePalisadeTable } from './use-palisade-table';

interface Index extends TableRecord<Index> {
	name: string;
	size: string;
}

/**
 * Nests three levels deep, from owner_1 to owner.name.first_1, to show the indentation by depth.
 * The last name outgrows its column to show how long texts are cut.
 */
const data: Index[] = [
	{ name: 'created_1', size: '12 kB', renderExpandedContent: () => <p style={{ paddingLeft: 52 }}>created: 1</p> },
	{
		name: 'owner_1',
		size: '8 kB',
		subRows: [
			{ name: 'owner.name_1', size: '4 kB', subRows: [{ name: 'owner.name.first_1', size: '2 kB' }] },
			{ name: 'owner.age_1', size: '4 kB' },
		],
	},
	{ name: 'a_name_that_is_much_too_long_for_the_column_it_stands_in_-1', size: '20 kB' },
];
/**
 * Row ids default to the position in the data, so 2 selects the third top-level record, the one
 * with the long name.
 */
const rowSelection = { 2: true };
const columns = [
	{ accessorKey: 'name', header: 'Name', enableSorting: true, size: 240 },
	{ accessorKey: 'size', header: 'Size', align: 'right' as const },
];

function Indexes() {
	// The value true expands every row at once, without listing ids.
	return <ModelTable table={usePalisadeTable<Index>({ data, columns, state: { expanded: true, rowSelection } })} />;
}

export default {
	'plain rows': () => (
		<Table shouldAlternateRowColor>
			<TableHead>
				<HeaderRow>
					<HeaderCell>Field</HeaderCell>
					<HeaderCell align="center">Type</HeaderCell>
				</HeaderRow>
			</TableHead>
			<TableBody>
				{['_id', 'name', 'age', 'city'].map(field => (
					<Row key={field} disabled={field === 'age'} onClick={field === 'name' ? () => {} : undefined}>
						<Cell>{field}</Cell>
						<Cell align="center">
							<Badge>string</Badge>
						</Cell>
					</Row>
				))}
			</TableBody>
		</Table>
	),
	'with a model': Indexes,
};
