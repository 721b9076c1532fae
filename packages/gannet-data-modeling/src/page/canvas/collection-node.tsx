/*
 * Draws one collection as a box with its title and a row for each field, up to a limit, after
 * which one row counts the rest. Its measures come from node-size, so that the box can be placed
 * and sized without being measured in the page. An ancestor with data-is-far switches to a second
 * look by CSS alone, without rendering the nodes again. The component holds no state, and
 * captureDiagram also uses it outside the canvas, where no such ancestor exists and the near look
 * applies.
 */
import { css, cx, Icon } from '@gannet/gannet-components/page';
import type { NodeField } from '../../node-fields';
import { bottomPadding, maxFieldRows, rowHeight, titleHeight } from './node-size';
import type { DiagramNode } from './records';

/** From afar only the names of collections can be read, and hundreds of them are moved about without their fields. */
const fromAfar = '[data-is-far=true] &';

/** Shadows aren't drawn there. */
const inHighContrast = '@media (forced-colors: active)';

const nodeStyle = css({
	boxSizing: 'border-box',
	width: '100%',
	height: '100%',
	paddingBottom: bottomPadding,
	overflow: 'hidden',
	borderRadius: 6,
	color: 'var(--diagram-text)',
	backgroundColor: 'var(--diagram-node)',
	// The frame is a shadow: a border would take room from the rows.
	boxShadow: 'inset 0 0 0 1px var(--diagram-line)',
	[fromAfar]: { boxShadow: 'inset 0 0 0 5px var(--diagram-line)' },
	[inHighContrast]: { outline: '1px solid', outlineOffset: -1 },
	fontSize: 12,
	lineHeight: `${rowHeight}px`,
});
/**
 * Goes after nodeStyle in cx and replaces its frame. The widths from afar are larger because they
 * shrink with the zoom: 10 pixels at 0.3 are 3 on the screen.
 */
const selectedStyle = css({
	boxShadow: 'inset 0 0 0 2px var(--diagram-selection)',
	[fromAfar]: { boxShadow: 'inset 0 0 0 10px var(--diagram-selection)' },
	[inHighContrast]: { outline: '4px solid Highlight', outlineOffset: -4 },
});
/**
 * White space is kept as it is, since names that differ only in spaces are different names.
 */
const cutStyle = css({ overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'pre' });
/**
 * Near, the title has a fixed height and one line. From afar it fills the box and wraps; the
 * ancestor in that selector makes it stronger than cutStyle, which would otherwise cut the text.
 */
const titleStyle = css({
	height: titleHeight,
	boxSizing: 'border-box',
	padding: '0 12px',
	borderBottom: '1px solid var(--diagram-line)',
	fontSize: 13,
	fontWeight: 'bold',
	lineHeight: `${titleHeight}px`,
	[fromAfar]: {
		height: '100%',
		padding: '0 12px',
		border: 'none',
		overflow: 'visible', // a collection without fields is as high as this line
		fontSize: 40,
		lineHeight: 1.1,
		whiteSpace: 'normal',
		overflowWrap: 'anywhere',
	},
});
/**
 * The height is fixed, so a long name must be cut rather than wrapped: a second line would push
 * later rows out of the box.
 */
const rowStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: 6,
	height: rowHeight,
	paddingRight: 12,
	[fromAfar]: { display: 'none' },
});
const previewStyle = css({ backgroundColor: 'var(--diagram-preview)', fontWeight: 'bold' });
const glyphStyle = css({ flex: 'none', color: 'var(--diagram-selection)' });
const moreStyle = css({ paddingLeft: 12, color: 'var(--diagram-secondary)' });
/**
 * The automatic margin pushes the type to the right edge, and as it doesn't shrink, the name gives
 * way.
 */
const typeStyle = css({ flex: 'none', marginLeft: 'auto', color: 'var(--diagram-secondary)' });

/**
 * Each level indents by 12 pixels, so depth 2 begins at 36. Only mixed types get a tooltip, as a
 * single one is already written out in full. Nested fields can repeat a name, which is why
 * CollectionNode uses the index as key.
 */
function FieldRow({ field: { name, type, depth, glyphs, variant } }: { field: NodeField }) {
	const isPlain = typeof type === 'string';
	return (
		<div className={cx(rowStyle, variant && previewStyle)} style={{ paddingLeft: 12 + 12 * depth }}>
			{glyphs.includes('key') && <Icon glyph="Key" size={12} role="presentation" className={glyphStyle} />}
			<span className={cutStyle} title={name}>
				{name}
			</span>
			<span className={typeStyle} title={isPlain ? undefined : type.definition}>
				{isPlain ? type : type.label}
			</span>
		</div>
	);
}

/**
 * Takes the mark when one of the fields it stands for has it, so that a marked field beyond the
 * limit still shows. One field gives "… 1 more field", 1,200 give "… 1,200 more fields".
 */
function MoreFieldsRow({ fields }: { fields: readonly NodeField[] }) {
	const text = `… ${fields.length.toLocaleString('en')} more ${fields.length === 1 ? 'field' : 'fields'}`;
	return <div className={cx(rowStyle, moreStyle, fields.some(({ variant }) => variant) && previewStyle)}>{text}</div>;
}

/** A collection with a row for each of its fields. */
export const CollectionNode = ({ node: { title, fields, selected } }: { node: DiagramNode }) => (
	<div className={cx(nodeStyle, selected && selectedStyle)}>
		<div className={cx(titleStyle, cutStyle)} title={title}>
			{title}
		</div>
		{fields.slice(0, maxFieldRows).map((field, index) => (
			<FieldRow key={String(index)} field={field} />
		))}
		{fields.length > maxFieldRows && <MoreFieldsRow fields={fields.slice(maxFieldRows)} />}
	</div>
);
