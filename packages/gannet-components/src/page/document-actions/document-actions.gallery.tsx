/*
 * Shows a document card that can be edited, copied and expanded, and a column of footers held at
 * different points of an update or deletion. Whether the card is being edited is React state,
 * while the document lives in a model, so the model's cancel event has to tie the two together.
 * Cloning, removing, updating and deleting do nothing here.
 */
import { writeClipboard } from '@gannet/desktop-runtime/page';
import { Document as DocumentModel } from '@gannet/document-model';
import { useEffect, useState } from 'react';
import { DocumentList } from '../document-editor/document-list';
import { PerformanceSignals } from '../insights/performance-signals';
import { KeylineCard } from '../keyline-card/keyline-card';
import { GannetComponentsProvider } from '../provider/provider';
import { useDarkMode } from '../theme/dark-mode';

const { Document, DocumentActionsGroup, DocumentEditActionsFooter } = DocumentList;
const noop = () => {};

/** A card as the documents view shows it: the caller starts and ends the editing. */
function DocumentCard() {
	const [model] = useState(() => new DocumentModel({ _id: 1, name: 'Sofia', visits: 3, tags: ['a', 'b'] }));
	const [editing, setEditing] = useState(false);
	const [expanded, setExpanded] = useState(false);
	useEffect(() => {
		// The footer's Cancel button reaches the card by this event alone, as the card passes the
		// footer no `onCancel`.
		const end = () => setEditing(false);
		model.on('Document::Cancel', end);
		return () => void model.removeListener('Document::Cancel', end);
	}, [model]);
	// The flag is kept beside the model and flipped with it. It picks the call as well as the
	// caret, and doesn't follow rows that are opened one by one.
	const toggle = () => {
		if (expanded) model.collapse();
		else model.expand();
		setExpanded(!expanded);
	};
	return (
		<GannetComponentsProvider darkMode={useDarkMode()}>
			<KeylineCard style={{ position: 'relative' }}>
				<div style={{ padding: '12px 0' }}>
					<Document value={model} editable editing={editing} onEditStart={() => setEditing(true)} />
				</div>
				{!editing && (
					<DocumentActionsGroup
						onlyShowOnHover={false}
						expanded={expanded}
						insights={PerformanceSignals.get('bloated-document')}
						onExpand={toggle}
						onEdit={() => setEditing(true)}
						onCopy={() => writeClipboard(model.toEJSON())}
						onClone={noop}
						onRemove={noop}
					/>
				)}
				<DocumentEditActionsFooter doc={model} editing={editing} deleting={false} onUpdate={noop} onDelete={noop} />
			</KeylineCard>
		</GannetComponentsProvider>
	);
}

function Footer({ after }: { after: (model: DocumentModel) => void }) {
	const [model] = useState(() => new DocumentModel({ _id: 1 }));
	// React runs the effects of a child before those of its parent, so the footer is already
	// listening when `after` changes the model. Called during the render, the events would be
	// missed.
	useEffect(() => {
		after(model);
	}, [model, after]);
	return <DocumentEditActionsFooter doc={model} editing deleting={false} onUpdate={noop} onDelete={noop} />;
}

/**
 * Kept outside the components because the effect in `Footer` depends on `after`: a function made
 * anew on a redraw would run again and, for instance, insert a second field. The first entry
 * leaves its footer at "Editing".
 */
const stages: ((model: DocumentModel) => void)[] = [
	noop,
	model => model.insertEnd('a', 1),
	model => model.onUpdateStart(),
	model => model.onUpdateBlocked(),
	model => model.onUpdateError(Object.assign(new Error('Document failed validation'), { errInfo: { a: 1 } })),
	model => model.onRemoveStart(),
	model => model.onRemoveError(new Error('not authorized')),
];

export default {
	'A card with its actions': DocumentCard,
	'Footers on the way of a change': () => (
		<div style={{ display: 'grid', gap: 8 }}>
			{stages.map((after, index) => (
				<Footer key={String(index)} after={after} />
			))}
		</div>
	),
};
