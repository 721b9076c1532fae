/*
 * Draws the first rows of a CSV file under headers in which the user includes or excludes each
 * field and picks its type. Fields and values come from the import store, and a change in a header
 * is dispatched there and comes back as new fields. The chosen type is compared with what the
 * analysis found. A column that may surprise the user is highlighted, and a tooltip on its header
 * says why.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Cell,
	Checkbox,
	css,
	cx,
	HeaderCell,
	HeaderRow,
	Icon,
	IconButton,
	Option,
	palette,
	Row,
	Select,
	spacing,
	Table,
	TableBody,
	TableHead,
	Tooltip,
	useDarkMode,
	VisuallyHidden,
} from '@gannet/gannet-components/page';
import { memo, type ReactNode, useState } from 'react';
import { findCodeAmongNumbers, findIncompatibleType, type TypeOccurrence } from '../../csv-analysis';
import { type DetectedType, FIELD_TYPE_LABELS, type FieldType } from '../../field-types';
import { type ImportField, importStore } from './import-store';

const { useDispatch, useSelector } = importStore;

/** The user may not know that the values of a field will be of several types, or that its numbers will be texts. */
const hasMixedTypes = ({ result, type }: ImportField) =>
	result?.detected === type && (type === 'mixed' || type === 'number' || findCodeAmongNumbers(result) !== undefined);

/**
 * Gives the detected type that does not fit the chosen one, paired with where it first occurs. A
 * field without an analysis result has no mismatch.
 */
const findMismatch = ({ result, type }: ImportField) => result && findIncompatibleType(result.types, type);

const scrollStyle = css({ overflowX: 'auto' });
const headerCellStyle = css({ '& > div': { height: 'auto', paddingBottom: spacing[200] } });
/**
 * Spaces and line breaks within a value are kept, as "pre" does not collapse them.
 */
const cellStyle = css({ maxWidth: 300, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'pre' });
const excludedStyle = css({ opacity: 0.4 });
const highlights = {
	light: css({ backgroundColor: palette.yellow.light3 }),
	dark: css({ backgroundColor: palette.yellow.dark3 }),
};

/** A file may have thousands of fields. Further ones are drawn before they come into sight. */
const drawnAtOnce = 30;
/**
 * In pixels. With scrollLeft 500, clientWidth 800 and scrollWidth 2200, the sum 2300 exceeds 2200,
 * so more fields are drawn although 900 pixels are still to the right.
 */
const scrollReserve = 1000;

/** The fields of a CSV file above its first rows. */
export function PreviewTable() {
	const fields = useSelector(state => state.fields);
	const values = useSelector(state => state.values);
	const highlight = highlights[useDarkMode() ? 'dark' : 'light'];
	const [limit, setLimit] = useState(drawnAtOnce);
	// Cut from the start, so that an index in here is also the index of the value in a row.
	const drawn = fields.slice(0, limit);
	return (
		<section
			className={scrollStyle}
			aria-label="Fields"
			onScroll={({ currentTarget: { scrollLeft, clientWidth, scrollWidth } }) => {
				// Counts from what is drawn, not from the limit. Several scroll events before the
				// next drawing thus ask for the same number, and the limit stops growing at the
				// end: with 40 fields it goes 30, 60, 70 and stays at 70.
				if (scrollLeft + clientWidth + scrollReserve > scrollWidth) setLimit(drawn.length + drawnAtOnce);
			}}
		>
			<Table shouldAlternateRowColor shouldTruncate={false} data-testid="import-preview">
				<TableHead>
					<HeaderRow>
						<HeaderCell>
							<VisuallyHidden>Row</VisuallyHidden>
						</HeaderCell>
						{drawn.map(field => (
							<FieldHeader key={field.path} field={field} highlight={highlight} />
						))}
					</HeaderRow>
				</TableHead>
				<TableBody>
					{values.map((row, rowIndex) => (
						<Row key={String(rowIndex)}>
							<Cell>{rowIndex + 1}</Cell>
							{drawn.map((field, index) => (
								<FieldValue key={field.path} field={field} highlight={highlight} value={row[index]} />
							))}
						</Row>
					))}
				</TableBody>
			</Table>
		</section>
	);
}

interface FieldProps {
	field: ImportField;
	/** The style of a field that may surprise the user. */
	highlight: string;
}

/**
 * Decides on the highlight for the header and the values alike, so that a column is marked as a
 * whole.
 */
const needsAttention = (field: ImportField) => hasMixedTypes(field) || findMismatch(field) !== undefined;

/**
 * With memo, a header is drawn again when its field object or the highlight changes. This spares
 * the other columns as long as the store keeps their field objects.
 */
const FieldHeader = memo(({ field, highlight }: FieldProps) => (
	<HeaderCell className={cx(headerCellStyle, needsAttention(field) && highlight)}>
		<PreviewFieldHeader field={field} />
	</HeaderCell>
));

/**
 * An excluded field is faded in its values, while its header stays clear, as the checkbox to bring
 * it back is there.
 */
const FieldValue = memo(({ field, highlight, value }: FieldProps & { value?: string }) => (
	<Cell className={cx(needsAttention(field) && highlight, !field.checked && excludedStyle)}>
		<PreviewValue value={value} />
	</Cell>
));

/**
 * Limits both the text in the cell and its title, as a single value of a file may be very long.
 */
const maxValueLength = 1000;

function PreviewValue({ value }: { value?: string }) {
	// A row with fewer values than there are fields gives undefined and an empty cell. An empty
	// string is a value, and is named as such below.
	if (value === undefined) return null;
	const text = value.length > maxValueLength ? `${value.slice(0, maxValueLength)}…` : value;
	return (
		<div className={cellStyle} title={text || 'empty string'}>
			{text || <em>empty string</em>}
		</div>
	);
}

const headerStyle = css({ display: 'grid', gap: spacing[100], minWidth: 150, fontWeight: 'normal' });
const rowStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100], minHeight: 28 });
const nameStyle = css({ ...ellipsis(), maxWidth: 200, fontWeight: 'bold' });
const typeStyle = css({ minWidth: 120 });

/**
 * A function declaration, since nameStyle above calls it while the module is still loading. A
 * constant arrow function would not be ready by then.
 */
function ellipsis() {
	return { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' } as const;
}

function PreviewFieldHeader({ field }: { field: ImportField }) {
	const dispatch = useDispatch();
	const { path, checked, isArray, type } = field;
	// Tells what the present state leads to, not what a click would do.
	const effect = checked ? `${path} values will be imported` : `Values for ${path} will be ignored`;
	const isMixed = hasMixedTypes(field);
	const mismatch = findMismatch(field);
	// Built once, to be returned alone or as the trigger of a tooltip.
	const header = (
		<div className={headerStyle} data-testid={`preview-field-header-${path}`}>
			<div className={rowStyle}>
				<Checkbox
					aria-label={effect}
					title={effect}
					data-testid={`toggle-import-field-checkbox-${path}`}
					checked={checked}
					onChange={() => dispatch({ type: 'import-export/import/TOGGLE_INCLUDE_FIELD', path, checked: !checked })}
				/>
				<span className={nameStyle} title={path}>
					{path}
				</span>
			</div>
			<div className={rowStyle}>
				{isArray && 'Array of'}
				<FieldTypeSelect
					path={path}
					value={type}
					onChange={bsonType => dispatch({ type: 'import-export/import/SET_FIELD_TYPE', path, bsonType })}
				/>
				{isMixed && (
					<IconButton
						aria-label="Types documentation"
						href={makerPage('/docs/manual/reference/bson-types/')}
						target="_blank"
					>
						<Icon glyph="InfoWithCircle" role="presentation" />
					</IconButton>
				)}
				{mismatch && <Icon glyph="Warning" title="Some values are of another type" />}
			</div>
		</div>
	);
	if (!isMixed && !mismatch) return header;
	// Where both apply, the tooltip explains the mixed types, and the mismatch shows just as the
	// warning icon in the header.
	return (
		<Tooltip trigger={header} align="top">
			{isMixed ? <MixedTypes field={field} /> : mismatch && <TypeMismatch field={field} mismatch={mismatch} />}
		</Tooltip>
	);
}

/**
 * The order of the labels is the order of the options.
 */
const typeOptions = Object.entries(FIELD_TYPE_LABELS) as [FieldType, string][];

function FieldTypeSelect({
	path,
	value,
	onChange,
}: {
	path: string;
	value: FieldType;
	onChange: (type: FieldType) => void;
}) {
	// Deselecting is off because a field must have a type, and the cast in onChange relies on
	// that.
	return (
		<Select
			aria-label={`Field type of ${path}`}
			data-testid={`import-preview-field-type-select-menu-${path}`}
			className={typeStyle}
			allowDeselect={false}
			size="xsmall"
			value={value}
			onChange={type => onChange(type as FieldType)}
		>
			{typeOptions.map(([type, label]) => (
				<Option key={type} value={type}>
					{label}
				</Option>
			))}
		</Select>
	);
}

/**
 * The analysis also tells blanks and numbers with leading zeros apart, which the user cannot
 * choose as types, so they need labels here.
 */
const detectedLabels = { ...FIELD_TYPE_LABELS, blank: 'Blank', leadingZeros: 'Number with leading zeros' };

/**
 * Lists the types in the order of the map of the result, each with its number of values. Without a
 * result the list is empty.
 */
function DetectedTypes({ field, children }: { field: ImportField; children: ReactNode }) {
	return (
		<>
			{children}
			<ul>
				{[...(field.result?.types ?? [])].map(([type, { count }]) => (
					<li key={type}>
						{detectedLabels[type]} * {count}
					</li>
				))}
			</ul>
		</>
	);
}

function MixedTypes({ field }: { field: ImportField }) {
	const code = field.result && findCodeAmongNumbers(field.result);
	// Blanks do not count as a type of their own here: a field of numbers and blanks has one type
	// and gets the second wording, though the list still shows the blanks.
	const types = [...(field.result?.types.keys() ?? [])].filter(type => type !== 'blank');
	const kind = field.type === 'number' ? 'mixed numeric types' : 'mixed data types';
	return (
		<>
			<DetectedTypes field={field}>
				{types.length > 1 ? `This field has ${kind}:` : 'In the part of the file that was scanned, this field has:'}
			</DetectedTypes>
			{code && (
				<p>
					Row {code.firstRowIndex + 1} contains the text <Quoted text={code.firstValue} />. The numbers of this field
					are imported as texts, too.
				</p>
			)}
			To standardize your data, select a different type.
		</>
	);
}

const maxShownLength = 80;

const Quoted = ({ text }: { text: string }) => (
	<em>"{text.length < maxShownLength ? text : `${text.slice(0, maxShownLength)}…`}"</em>
);

/**
 * Takes the pair from findIncompatibleType apart. The row index counts from 0, so index 4 is shown
 * as row 5.
 */
const TypeMismatch = ({
	field,
	mismatch: [, { firstRowIndex, firstValue }],
}: {
	field: ImportField;
	mismatch: [DetectedType, TypeOccurrence];
}) => (
	<>
		<DetectedTypes field={field}>This field has these detected types:</DetectedTypes>
		Row {firstRowIndex + 1} contains the value <Quoted text={firstValue} />. This will cause an error for type{' '}
		{FIELD_TYPE_LABELS[field.type]}.
	</>
);
