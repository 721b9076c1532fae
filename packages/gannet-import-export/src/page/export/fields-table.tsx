/*
 * Draws the table in which the user ticks the fields to export, or placeholder rows while they are
 * being looked for. Ticks and added fields go to exportStore as actions and come back through its
 * fieldsToExport map. A field inside a ticked one is hidden, as its parent already includes it.
 * The rest is care for long lists and the keyboard: rows come in portions, and the focus follows
 * to new rows and to the input.
 */
import {
	Body,
	Button,
	Cell,
	Checkbox,
	css,
	ErrorSummary,
	HeaderCell,
	HeaderRow,
	Icon,
	Placeholder,
	Row,
	Subtitle,
	spacing,
	Table,
	TableBody,
	TableHead,
	TextInput,
	useId,
	VisuallyHidden,
} from '@gannet/gannet-components/page';
import { useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { exportStore, type FieldToExport, fieldIdFromPath } from './export-store';
import { selectFieldsToExport } from './run-export';

const { useDispatch, useSelector } = exportStore;

/**
 * Both the first portion and the step by which each click on the button raises the limit.
 */
const shownAtOnce = 100;

const headingStyle = css({ display: 'flex', justifyContent: 'space-between', alignItems: 'center' });
const layoutStyle = css({ display: 'grid', gap: spacing[200] });
const tableStyle = css({ maxHeight: 320, overflow: 'auto' });
const checkboxCellStyle = css({ width: spacing[800] });
/**
 * Anchors the label's absolute overlay. Without it the overlay would stretch over a larger
 * ancestor and catch clicks meant for other rows.
 */
const rowStyle = css({ position: 'relative' });
/** It reaches over the whole row, so that a click anywhere ticks the field. */
const nameStyle = css({
	whiteSpace: 'pre-wrap',
	cursor: 'pointer',
	'&::after': { content: '""', position: 'absolute', inset: 0 },
});
const addFieldStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });

export function FieldsTable({ isLoading }: { isLoading: boolean }) {
	const dispatch = useDispatch();
	const error = useSelector(state => state.errorLoadingFieldsToExport);
	const input = useRef<HTMLInputElement>(null);
	// The input exists only while Fields is mounted, hence the optional calls. The whole row is
	// scrolled into view, not just the input, so that its hint is seen too.
	const showInput = () => {
		input.current?.closest('tr')?.scrollIntoView({ block: 'nearest' });
		input.current?.focus();
	};
	return (
		<div className={layoutStyle}>
			<div className={headingStyle}>
				<Subtitle as="h2">Select Fields</Subtitle>
				<Button
					variant="primary"
					size="xsmall"
					leftGlyph={<Icon glyph="Plus" role="presentation" />}
					data-testid="export-add-new-field-button"
					disabled={isLoading}
					onClick={showInput}
				>
					Add new field
				</Button>
			</div>
			<Body>
				The fields in the table below are from a <strong>sample</strong> of documents in the collection. Add missing
				fields you want to export.
			</Body>
			{isLoading ? <LoadingTable /> : <Fields input={input} showInput={showInput} />}
			{error && (
				<ErrorSummary
					errors={`Unable to load fields to export: ${error}`}
					actionText="Retry"
					onAction={() => void dispatch(selectFieldsToExport())}
				/>
			)}
		</div>
	);
}

/**
 * Each number is a row's key and its strength: divided by 6, the opacity falls from 1 in the first
 * row to about 0.17 in the last.
 */
const placeholderRows = [6, 5, 4, 3, 2, 1];

const LoadingTable = () => (
	<Table aria-label="Fields are being loaded">
		<TableHead>
			<HeaderRow>
				<HeaderCell className={checkboxCellStyle}>
					<Checkbox aria-label="Select all fields" disabled checked={false} />
				</HeaderCell>
				<HeaderCell>Field Name</HeaderCell>
			</HeaderRow>
		</TableHead>
		<TableBody>
			{placeholderRows.map(strength => (
				<Row key={strength} style={{ opacity: strength / placeholderRows.length }}>
					<Cell />
					<Cell>
						<Placeholder minChar={30} maxChar={40} />
					</Cell>
				</Row>
			))}
		</TableBody>
	</Table>
);

/**
 * The id contains JSON with quotes and brackets. That suits htmlFor and getElementById, which
 * compare it as it is, but a CSS selector would need it escaped.
 */
const getCheckboxId = (fieldId: string) => `export-field-checkbox-${fieldId}`;

/** A field comes with all that is inside it. */
const isCovered = (fields: ReadonlyMap<string, FieldToExport>, { path }: FieldToExport) =>
	path.some((_, length) => length > 0 && fields.get(fieldIdFromPath(path.slice(0, length)))?.selected);

function Fields({ input, showInput }: { input: React.RefObject<HTMLInputElement | null>; showInput: () => void }) {
	const dispatch = useDispatch();
	const fields = useSelector(state => state.fieldsToExport);
	// Starts again at the first portion when the table is mounted anew, for instance after a
	// reload of the fields.
	const [limit, setLimit] = useState(shownAtOnce);
	const labelId = useId();
	// The size check is needed because every() is true for an empty list, which would show a
	// ticked box over an empty table.
	const isAll = [...fields.values()].every(({ selected }) => selected) && fields.size > 0;
	const selectAll = isAll ? 'Deselect all fields' : 'Select all fields';
	// For ["size","width"] the only parent tested is ["size"]: if that is ticked, the row is left
	// out. Hidden fields stay in the map with their own tick and reappear when the parent is
	// unticked.
	const shown = [...fields].filter(([, field]) => !isCovered(fields, field));

	/** The button may go, so the focus moves on to the first of the new fields. */
	function showMore() {
		// At a limit of 100, index 100 is the first row not yet shown. It is read before the limit
		// changes.
		const [fieldId = ''] = shown[limit] ?? [];
		// Renders at once, since the new checkbox must be in the document before the next line
		// looks for it.
		flushSync(() => setLimit(limit + shownAtOnce));
		document.getElementById(getCheckboxId(fieldId))?.focus();
	}

	// The size at the last run of the effect, kept in a ref because changing it should cause no
	// render.
	const count = useRef(fields.size);
	useEffect(() => {
		// A grown list means that the user has added a field, whose row pushes the input down, so
		// it is brought back into view. Growth from 0 is left out. showInput is new on each render
		// of the parent and reruns the effect, but the comparison keeps it from taking the focus
		// then.
		if (fields.size > count.current && count.current) showInput();
		count.current = fields.size;
	}, [fields.size, showInput]);

	return (
		<div className={tableStyle} data-testid="export-fields-table-container">
			<Table>
				<TableHead isSticky>
					<HeaderRow>
						<HeaderCell className={checkboxCellStyle}>
							<Checkbox
								aria-label={selectAll}
								title={selectAll}
								data-testid="export-fields-select-all-table-checkbox"
								checked={isAll}
								onChange={() => dispatch({ type: 'gannet-import-export/export/ToggleExportAllSelectedFields' })}
							/>
						</HeaderCell>
						<HeaderCell>Field Name</HeaderCell>
					</HeaderRow>
				</TableHead>
				<TableBody>
					{shown.slice(0, limit).map(([fieldId, { path, selected }]) => (
						<Row key={fieldId} className={rowStyle}>
							<Cell>
								<Checkbox
									id={getCheckboxId(fieldId)}
									aria-label={`${selected ? 'Exclude' : 'Include'} ${path.join('.')} in exported collection`}
									checked={selected}
									onChange={() => dispatch({ type: 'gannet-import-export/export/ToggleFieldToExport', fieldId })}
								/>
							</Cell>
							<Cell>
								<label htmlFor={getCheckboxId(fieldId)} className={nameStyle}>
									{path.join('.')}
								</label>
							</Cell>
						</Row>
					))}
					{shown.length > limit && (
						<Row>
							<Cell />
							<Cell>
								<Button size="xsmall" data-testid="show-more-fields-export-button" onClick={showMore}>
									Show {shownAtOnce} more fields
								</Button>
							</Cell>
						</Row>
					)}
					<Row>
						<Cell />
						<Cell>
							<div className={addFieldStyle}>
								<VisuallyHidden id={labelId}>Enter a field to include in the export</VisuallyHidden>
								<TextInput
									ref={input}
									aria-labelledby={labelId}
									placeholder="Add field"
									defaultValue=""
									onKeyDown={event => {
										const text = event.currentTarget.value;
										// While an input method is composing, Enter confirms the
										// characters and must not add the field yet. Empty text is
										// ignored.
										if (event.key !== 'Enter' || !text || event.nativeEvent.isComposing) return;
										event.preventDefault();
										// A typed dot means nesting: "a.b" becomes ["a","b"], so a
										// name that itself contains a dot can't be entered here.
										dispatch({ type: 'gannet-import-export/export/AddFieldToExport', path: text.split('.') });
									}}
								/>
								<Body>Press "Enter" to add field</Body>
							</div>
						</Cell>
					</Row>
				</TableBody>
			</Table>
		</div>
	);
}
