/*
 * Turns one field of a document into a cell, either as React nodes or, through readCell, as plain
 * text. Both ask describe first and fall back to the typed value, so they agree on removed,
 * invalid and nested values. Undo changes the element and then tells the grid, while expanding is
 * left to the grid alone.
 */
import type { Document, Element } from '@gannet/document-model';
import { BSONValue, css, cx, Icon, palette, useDarkMode, valueText } from '@gannet/gannet-components/page';
import type { MouseEvent } from 'react';
import type { DocumentGrid } from './document-grid';

const { gray, green, red, yellow } = palette;

const cellStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: 4,
	boxSizing: 'border-box',
	height: '100%',
	padding: '0 8px',
});
const valueStyle = css({
	flex: 1,
	minWidth: 0,
	overflow: 'hidden',
	textOverflow: 'ellipsis',
	whiteSpace: 'nowrap',
	// There is room for one line, also of a text that has several.
	'& .element-value': { whiteSpace: 'nowrap' },
});
const buttonStyle = css({
	flex: 'none',
	display: 'flex',
	margin: 0,
	padding: 2,
	border: 'none',
	background: 'none',
	color: 'inherit',
	cursor: 'pointer',
});
const looks = {
	light: {
		missing: css({ color: gray.dark1 }),
		uneditable: css({ backgroundColor: gray.light2 }),
		added: css({ backgroundColor: green.light3 }),
		edited: css({ backgroundColor: yellow.light3 }),
		invalid: css({ backgroundColor: red.light3, color: red.dark2 }),
	},
	dark: {
		missing: css({ color: gray.light1 }),
		uneditable: css({ backgroundColor: gray.dark3 }),
		added: css({ backgroundColor: green.dark3 }),
		edited: css({ backgroundColor: yellow.dark3 }),
		invalid: css({ backgroundColor: red.dark3, color: red.light2 }),
	},
};

const noField = 'No field';

/** The text of a cell, drawn or not. */
export function readCell({ canHold, element }: Pick<TableCellProps, 'canHold' | 'element'>): string {
	// Asked before the element: a cell without room for the field gives an empty text, while one
	// that could hold it reads 'No field'.
	if (!canHold) return '';
	if (!element) return noField;
	return describe(element) ?? valueText(element.currentType, element.currentValue);
}

interface TableCellProps {
	grid: DocumentGrid;
	doc: Document;
	/** The document has room for the field. */
	canHold: boolean;
	element: Element | undefined;
}

/** What a document has in a field, with what has been done to it. */
export function TableCell({ grid, doc, canHold, element }: TableCellProps) {
	const look = looks[useDarkMode() ? 'dark' : 'light'];
	if (!canHold) return <div className={cx(cellStyle, look.uneditable)} />;
	if (!element) return <div className={cx(cellStyle, look.missing)}>{noField}</div>;

	const undo = (event: MouseEvent) => {
		// The click ends here, so that handlers around the button don't take it for a click on the
		// cell.
		event.stopPropagation();
		element.revert();
		// Comes after revert, so that the grid hears of the change once the element is back in its
		// former state.
		grid.changed(doc);
	};
	const expand = (event: MouseEvent) => {
		event.stopPropagation();
		grid.drillDown(doc, element);
	};
	const mistake = element.nameMistake ?? element.invalidTypeMessage;
	const isChanged = element.isModified();
	let changeLook: string | undefined;
	// A mistake or a removal outranks the other looks: an added field with an invalid value gets
	// the invalid colours, not the added ones.
	if (mistake || element.isRemoved()) changeLook = look.invalid;
	else if (isChanged) changeLook = element.isAdded() ? look.added : look.edited;
	return (
		<div className={cx(cellStyle, changeLook)} title={mistake}>
			{element.isValueDecrypted() && (
				<span title="Encrypted Field">
					<Icon glyph="Key" size="small" />
				</span>
			)}
			<div className={valueStyle}>
				<Value element={element} />
			</div>
			{isChanged && (
				<button type="button" tabIndex={-1} title="Undo" aria-label="Undo" className={buttonStyle} onClick={undo}>
					<Icon glyph="Undo" size="xsmall" role="presentation" />
				</button>
			)}
			{element.elements && !element.isRemoved() && (
				<button type="button" tabIndex={-1} title="Expand" aria-label="Expand" className={buttonStyle} onClick={expand}>
					<Icon glyph="OpenNewTab" size="xsmall" role="presentation" />
				</button>
			)}
		</div>
	);
}

/**
 * Only undefined falls through to BSONValue, so an invalid value whose text is empty stays empty
 * here.
 */
const Value = ({ element }: { element: Element }) =>
	describe(element) ?? <BSONValue type={element.currentType} value={element.currentValue} />;

/** What stands in place of a value that can't be shown in a line. */
function describe(element: Element): string | undefined {
	const { elements } = element;
	// The order matters: a removed array reads 'Deleted field' and not its size, and an invalid
	// value is given as text before its contents are considered.
	if (element.isRemoved()) return 'Deleted field';
	if (!element.isCurrentTypeValid()) return String(element.currentValue);
	if (!elements) return;
	if (elements.isArray) return `[] ${elements.size} elements`;
	// Removed and unnamed fields don't count: of four fields, one removed and one still without a
	// name, the cell reads '{} 2 fields'.
	const fields = [...elements].filter(field => !field.isRemoved() && !field.isUnnamed());
	return `{} ${fields.length} fields`;
}
