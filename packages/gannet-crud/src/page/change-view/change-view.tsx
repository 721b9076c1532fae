/*
 * Draws what an update does to one document, as a tree of fields with added values in green and
 * removed ones in red. `getChanges` compares the two documents once; `Changes` and `Branch` then
 * call each other down the nested result until `Leaf` and `Values` draw single values. The changes
 * tell where a value stands, and `Values` reads it by that path from the documents, which reach it
 * through `DocumentsContext`.
 */
import type { Document } from '@gannet/bson';
import { BsonTypeCaster } from '@gannet/bson-type-checker';
import { BSONValue, css, cx, fontFamilies, Icon, palette, spacing, useDarkMode } from '@gannet/gannet-components/page';
import { createContext, useContext, useMemo, useState } from 'react';
import {
	type ChangeType,
	getChanges,
	getEffectiveType,
	getShownSide,
	type ItemChange,
	type Path,
	type PropertyChange,
} from './changes';

const { green, red } = palette;

const treeStyle = css({ padding: spacing[300], fontFamily: fontFamilies.code, fontSize: 12, overflowX: 'auto' });
const listStyle = css({ margin: 0, padding: 0, listStyle: 'none' });
const nestedStyle = css({ paddingLeft: spacing[400] });
const rowStyle = css({ display: 'flex', alignItems: 'flex-start', gap: spacing[100], minHeight: 18 });
const inlineStyle = css({ display: 'flex', flexWrap: 'wrap', paddingLeft: spacing[800] });
const caretStyle = css({
	flex: 'none',
	width: spacing[400],
	height: spacing[400],
	margin: 0,
	padding: 0,
	border: 'none',
	background: 'none',
	color: 'inherit',
	cursor: 'pointer',
});
const keyStyle = css({ flex: 'none', fontWeight: 'bold', whiteSpace: 'pre' });
const valueStyle = css({ minWidth: 0, '& > *': { display: 'inline-block', maxWidth: '100%', verticalAlign: 'top' } });

const marks = {
	light: { added: css({ backgroundColor: green.light3 }), removed: css({ backgroundColor: red.light3 }) },
	dark: { added: css({ backgroundColor: green.dark3 }), removed: css({ backgroundColor: red.dark3 }) },
};

/**
 * Spares every level of the tree from passing on both whole documents, which `Values` alone needs.
 */
const DocumentsContext = createContext<{ before: Document; after: Document }>({ before: {}, after: {} });

function useMark(type: ChangeType): string | undefined {
	const theme = useDarkMode() ? 'dark' : 'light';
	// `'changed'` and `'unchanged'` get no colour here. For a changed value `Values` asks for the
	// marks of `'removed'` and `'added'` itself.
	return type === 'added' || type === 'removed' ? marks[theme][type] : undefined;
}

interface ChangeViewProps {
	/** What screen readers call it. */
	name: string;
	before: Document;
	after: Document;
}

/** The fields of a document, with what an update has added, removed and changed. */
export function ChangeView({ name, before, after }: ChangeViewProps) {
	const changes = useMemo(() => getChanges(before, after), [before, after]);
	// Memoized because a new object would count as a new context value and redraw every `Values`
	// at each render.
	const documents = useMemo(() => ({ before, after }), [before, after]);
	return (
		<DocumentsContext value={documents}>
			{/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls has to be reached by the keyboard */}
			<section className={treeStyle} aria-label={name} tabIndex={0} data-testid="change-view">
				<Changes changes={changes} />
			</section>
		</DocumentsContext>
	);
}

type AnyChange = PropertyChange | ItemChange;

/**
 * A field goes by its key, an item of a list by its index.
 */
const getName = (change: AnyChange) => ('objectKey' in change ? change.objectKey : change.index);

/**
 * The kind of change is part of the key, so that a removed and an added entry of the same name,
 * such as `removed 2` and `added 2`, don't clash.
 */
const Changes = ({ changes }: { changes: readonly AnyChange[] }) => (
	<ul className={listStyle}>
		{changes.map(change => (
			<li key={`${change.changeType} ${getName(change)}`}>
				{change.items || change.properties ? <Branch change={change} /> : <Leaf change={change} />}
			</li>
		))}
	</ul>
);

/** A record or a list, open where something in it has changed. */
function Branch({ change }: { change: AnyChange }) {
	const { items, properties, delta, changeType } = change;
	/** What the user has opened or closed stays so until another update has changed something else here. */
	const [choice, setChoice] = useState<{ delta: unknown; isOpen: boolean }>();
	const hasChanges = delta !== null || changeType !== 'unchanged';
	// A choice holds as long as `delta` is the same. An unchanged branch has `delta` null and
	// starts closed; opening it stores null with `isOpen: true`, so it stays open while `delta` is
	// null. Once an update gives it a delta, the choice is ignored and the branch is open because
	// it has changes.
	const isOpen = choice && choice.delta === delta ? choice.isOpen : hasChanges;
	const mark = useMark(getEffectiveType(change));
	// A list of plain values is written in one line, as `[1, 2]`; a single nested item is enough
	// to put all of them in rows. An empty list counts as inline and shows `[ ]`, while a record
	// has no `items`, gives `undefined` and gets rows.
	const isInline = items?.every(item => !item.items && !item.properties);
	return (
		<>
			<div className={rowStyle}>
				<button
					type="button"
					className={caretStyle}
					aria-expanded={isOpen}
					aria-label={`${isOpen ? 'Collapse' : 'Expand'} field items`}
					onClick={() => setChoice({ delta, isOpen: !isOpen })}
				>
					<Icon glyph={isOpen ? 'CaretDown' : 'CaretRight'} size="xsmall" role="presentation" />
				</button>
				<span className={cx(keyStyle, mark)}>{getName(change)}:</span>
				<span className={mark}>{items ? 'Array' : 'Object'}</span>
			</div>
			{isOpen && isInline && (
				<div className={inlineStyle}>
					[
					{items?.map((item, index) => (
						<span key={index}>
							{index > 0 && ', '}
							<Values change={item} />
						</span>
					))}
					]
				</div>
			)}
			{isOpen && !isInline && (
				<div className={nestedStyle}>
					<Changes changes={items ?? properties ?? []} />
				</div>
			)}
		</>
	);
}

/**
 * The left padding is the width of a branch's caret plus the gap of its row, so that the keys of
 * leaves and branches line up.
 */
function Leaf({ change }: { change: AnyChange }) {
	const mark = useMark(getEffectiveType(change));
	return (
		<div className={cx(rowStyle, css({ paddingLeft: spacing[400] + spacing[100] }))}>
			<span className={cx(keyStyle, mark)}>{getName(change)}:</span>
			<Values change={change} />
		</div>
	);
}

/**
 * Goes one key deeper at each step: `['a', 0, 'b']` reads `document.a[0].b`, and an empty path
 * gives the document itself. All steps but the last must exist, or reading on throws.
 */
const readPath = (document: Document, path: Path) =>
	path.reduce<Document[string]>((value, key) => value[key], document);

/** The value; one that has changed stands there as it was and as it is. */
function Values({ change }: { change: AnyChange }) {
	const { before, after } = useContext(DocumentsContext);
	const type = getEffectiveType(change);
	const isChanged = type === 'changed';
	// The left value is red if it was replaced or removed and has no colour if it is unchanged.
	const oldMark = useMark(isChanged ? 'removed' : type);
	const newMark = useMark('added');
	const { path } = getShownSide(change);
	// A change from 1 to 2 shows both values, the old one first. An unchanged value has two sides
	// but is drawn once, from the left; an added one has no left side, so the right is drawn.
	return (
		<span className={valueStyle}>
			{change.left && <Value className={oldMark} value={readPath(before, path)} />}
			{isChanged && ' '}
			{change.right && (isChanged || !change.left) && (
				<Value className={newMark} value={readPath(after, change.right.path)} />
			)}
		</span>
	);
}

/**
 * The type is found from the value itself, so a field whose type has changed shows its old and new
 * value each in its own way.
 */
const Value = ({ className, value }: { className?: string; value: unknown }) => (
	<span className={className}>
		<BSONValue type={BsonTypeCaster.type(value)} value={value} />
	</span>
);
