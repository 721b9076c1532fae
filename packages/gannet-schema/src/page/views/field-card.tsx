/*
 * Draws the card of one analysed field: its name, bars for its types, and a chart of the active
 * type. The types come from the sample, sorted and with places marked for the map; a click on a
 * bar changes the active one, which the chart then shows. Documents in the field, or in a list in
 * it, open as nested cards of the same kind, which are told the path of the nearest list around
 * them. The chart also reads the query bar and writes to it, so that filter and chart agree.
 */
import type { ChangeQuery } from '@gannet/collection-tab-contracts';
import {
	css,
	Icon,
	IconButton,
	KeylineCard,
	PerformanceSignals,
	SignalPopover,
	spacing,
	useIsNear,
} from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { getFieldCondition, useQueryBarQuery, useQueryBarService } from '@gannet/gannet-query-bar/page';
import { useTabState } from '@gannet/gannet-workspaces/page';
import type { AnalyzedField, AnalyzedType } from '@gannet/veltodb-schema';
import { memo, useCallback, useId, useMemo, useRef, useState } from 'react';
import { withCoordinates } from '../map/coordinates';
import { Minichart, type MinichartProps } from './minichart';
import { type ActiveType, TypeBars } from './type-bars';

const cardStyle = css({ padding: spacing[400] });
const columnsStyle = css({
	display: 'grid',
	gridTemplateColumns: 'minmax(0, 1fr) minmax(0, 2fr)',
	gap: spacing[600],
	'@media (max-width: 800px)': { gridTemplateColumns: 'minmax(0, 1fr)' },
});
const nameLineStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100], minHeight: 28 });
/**
 * With "pre", spaces at the edges of a name or several in a row stay visible.
 */
const nameStyle = css({ overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'pre', fontWeight: 'bold' });
const nestedStyle = css({ display: 'grid', gap: spacing[200], marginTop: spacing[400] });

const isAbsence = ({ name }: AnalyzedType) => name === 'Undefined';
const findType = (types: readonly AnalyzedType[] | undefined, name: string) => types?.find(type => type.name === name);

/** A list of so many elements on average slows queries down. */
const largeArray = 250;
/**
 * An average of 300 strings counts as large, 300 numbers do not. A list without a known average
 * counts as empty.
 */
const isLargeArray = ({ bsonType, averageLength = 0, types = [] }: AnalyzedType) =>
	bsonType === 'Array' &&
	averageLength >= largeArray &&
	types.some(type => ['Object', 'Document', 'ObjectId', 'String'].includes(type.bsonType));

interface FieldCardProps {
	field: AnalyzedField;
	/** The path of the list whose documents have the field. */
	list?: string;
}

/** What the sample says about one field. The fields of documents in it are shown on demand. */
export const FieldCard = memo(function FieldCard({ field, list }: FieldCardProps) {
	const { name, path } = field;
	const hasMaps = usePreference('enableMaps');
	const hasInsights = usePreference('showInsights');
	// Sorts a copy, as sort works in place and the field belongs to the analysed schema. Documents
	// that lack the field come last however many they are: Undefined 70 %, String 20 %, Number 10
	// % become String, Number, Undefined.
	const types = useMemo(() => {
		const ordered = [...field.types].sort(
			(a, b) => Number(isAbsence(a)) - Number(isAbsence(b)) || b.probability - a.probability,
		);
		return ordered.map(type => withCoordinates(type, hasMaps));
	}, [field, hasMaps]);
	const [active, setActive] = useState<ActiveType>({ type: types[0], isInArray: false });
	// The path is written as JSON, because joining with dots would give the field "a.b" and the
	// field b inside a the same key.
	const [isExpanded, setIsExpanded] = useTabState(`expanded ${JSON.stringify(path)}`, false);
	const toggleId = useId();
	const regionId = useId();
	const [card, isNear] = useIsNear<HTMLDivElement>();
	// Only what somebody has seen follows the filter while it is typed.
	const hasBeenNear = useRef(false);
	// Once true, it stays true, so a chart is not taken down when the card is scrolled away. A ref
	// is enough, since the change of isNear already renders the card.
	hasBeenNear.current ||= isNear;
	// Searched in the types of the field and not in those for display, where a GeoJSON point is
	// called "Coordinates" and would no longer be found as a document.
	const ownDocument = findType(field.types, 'Document');
	// Documents directly in the field go before documents in a list. The second search looks one
	// list deep, so lists within lists do not open.
	const nestedDocument = ownDocument ?? findType(findType(field.types, 'Array')?.types, 'Document');
	// Nested cards are made only while the section is open, so a deep schema costs little at
	// first. The section itself stays, hidden, so that aria-controls has something to point to.
	return (
		<KeylineCard
			ref={card}
			className={cardStyle}
			data-testid="schema-field"
			data-place={path.length === 1 ? name : undefined}
		>
			<div className={columnsStyle}>
				<div>
					<div className={nameLineStyle} data-testid="schema-field-name">
						{nestedDocument && (
							<IconButton
								id={toggleId}
								aria-label={isExpanded ? 'Collapse Document Schema' : 'Expand Document Schema'}
								aria-expanded={isExpanded}
								aria-controls={regionId}
								onClick={() => setIsExpanded(!isExpanded)}
							>
								<Icon glyph={isExpanded ? 'CaretDown' : 'CaretRight'} />
							</IconButton>
						)}
						<span className={nameStyle} title={name}>
							{name}
						</span>
						{hasInsights && field.types.some(isLargeArray) && (
							<SignalPopover signals={PerformanceSignals.get('unbound-array')} />
						)}
					</div>
					<TypeBars
						types={types}
						active={active}
						onActivate={({ type, isInArray }) => setActive({ type: withCoordinates(type, hasMaps), isInArray })}
					/>
				</div>
				{hasBeenNear.current && (
					<FieldChart path={path} list={list} {...active} nestedDocument={nestedDocument} isNear={isNear} />
				)}
			</div>
			{nestedDocument && (
				<section id={regionId} aria-labelledby={toggleId} hidden={!isExpanded}>
					{isExpanded && (
						<div className={nestedStyle} data-testid="schema-field-list">
							{nestedDocument.fields?.map(nested => (
								<FieldCard key={nested.name} field={nested} list={ownDocument ? list : path.join('.')} />
							))}
						</div>
					)}
				</section>
			)}
		</KeylineCard>
	);
});

/** Whether a filter can find the field: it goes by dotted paths, and takes a name with a dollar for an operator. */
const canBeAskedFor = (path: readonly string[]) => !path.some(name => name.includes('.') || name.startsWith('$'));

/**
 * The condition and the function that changes the query are missing here, because FieldChart works
 * them out from the path.
 */
type FieldChartProps = Pick<MinichartProps, 'type' | 'isInArray' | 'nestedDocument' | 'isNear'> & {
	path: readonly string[];
	list?: string;
};

/** Follows the filter that the user is writing. */
function FieldChart({ path, list, isNear, ...shown }: FieldChartProps) {
	const { filter } = useQueryBarQuery();
	const { changeQuery } = useQueryBarService();
	const field = path.join('.');
	// If the bar of a type inside the list is active, the field is itself the list: "tags" within
	// "tags". For price in a list of documents, it is "items.price" within "items".
	const place = { field, list: shown.isInArray ? field : list };
	const changeField = useCallback<ChangeQuery>(
		(kind, payload) => changeQuery(kind, kind === 'mergeGeoQuery' ? payload : { ...payload, list: place.list }),
		[changeQuery, place.list],
	);
	// Otherwise both the condition and changeQuery are left out, so the chart is shown without a
	// link to the filter. A field named "a.b" would else be taken for b inside a.
	const canChange = canBeAskedFor(path);
	return (
		<Minichart
			{...shown}
			field={field}
			condition={canChange ? getFieldCondition(filter, place) : undefined}
			changeQuery={canChange ? changeField : undefined}
			isNear={isNear}
		/>
	);
}
