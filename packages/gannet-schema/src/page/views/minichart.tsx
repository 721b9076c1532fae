import { css, Overline, spacing, useDOMRect } from '@gannet/gannet-components/page';
import type { AnalyzedType } from '@gannet/veltodb-schema';
import { extent } from 'd3-array';
import { memo } from 'react';
import type { FieldCondition } from '../charts/choices';
import { Distribution, isChartKind } from '../charts/distribution';
import type { Coordinates } from '../map/coordinates';
import { FieldMap } from './field-map';
import { ValueList } from './value-list';

export interface MinichartProps extends FieldCondition {
	type: AnalyzedType;
	/** A type of the elements of a list. */
	isInArray: boolean;
	/** What the documents in the field look like. */
	nestedDocument?: AnalyzedType;
	/** Whether the user can see it, or soon will. */
	isNear: boolean;
}

const columnStyle = css({ minWidth: 0 });
/** As high as a chart */
const awayStyle = css({ height: 100 });
const lengthsStyle = css({
	display: 'flex',
	gap: spacing[400],
	margin: `${spacing[200]}px 0 0`,
	padding: 0,
	listStyle: 'none',
});

const numberTypes = ['Decimal128', 'Double', 'Int32', 'Long'];

/** Draws the values of one type of a field as it suits them. */
export const Minichart = memo(function Minichart(props: MinichartProps) {
	const [column, { width }] = useDOMRect();
	return (
		<div className={columnStyle}>
			{/* The width is measured apart from the drawing, which would change the height at once. */}
			<div {...column} />
			{width > 0 && <Drawing {...props} width={width} />}
		</div>
	);
});

function Drawing({ type, isInArray, nestedDocument, isNear, ...chart }: MinichartProps & { width: number }) {
	const name = numberTypes.includes(type.name) ? 'Number' : type.name;
	const key = `${type.name} ${isInArray}`;
	if ((name === 'String' || name === 'Number') && !type.hasDuplicates)
		return <ValueList key={key} {...chart} type={type} />;
	if (name === 'Coordinates') {
		return <FieldMap {...chart} points={type.values as Coordinates[]} />;
	}
	if (name === 'Document') return nestedDocument && `Document with ${countFields(nestedDocument)}.`;
	if (name === 'Array') return <ArraySummary type={type} nestedDocument={nestedDocument} />;
	if (name === 'Undefined') return 'Undefined';
	const kind = name.toLowerCase();
	if (!isChartKind(kind)) return;
	// Out of sight, charts of a thousand lines go. Lists stay: another look at them would show other values.
	return isNear ? <Distribution key={key} {...chart} kind={kind} type={type} /> : <div className={awayStyle} />;
}

function countFields({ fields = [] }: AnalyzedType): string {
	return `${fields.length} nested field${fields.length === 1 ? '' : 's'}`;
}

function ArraySummary({ type, nestedDocument }: Pick<MinichartProps, 'type' | 'nestedDocument'>) {
	const { lengths = [], averageLength = 0 } = type;
	const average = averageLength.toFixed(2).replace(/0$/, '');
	const [shortest, longest] = extent(lengths);
	return (
		<>
			{nestedDocument && <div>Array of documents with {countFields(nestedDocument)}.</div>}
			<Overline>Array lengths</Overline>
			<ul className={lengthsStyle}>
				<li>min: {shortest}</li>
				<li>average: {average}</li>
				<li>max: {longest}</li>
			</ul>
		</>
	);
}
