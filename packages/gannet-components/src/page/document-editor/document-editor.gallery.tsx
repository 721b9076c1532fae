/*
 * Shows the document editor in typical states: every type read and edited, changes not yet saved,
 * and a long document in a narrow place. Each example makes its model once, in a state
 * initialiser, so that drawing again keeps what was edited, and wraps the document in a frame that
 * follows the dark mode.
 */
import { Document as DocumentModel } from '@gannet/document-model';
import { css } from '@gannet/kit/page';
import { type ReactNode, useState } from 'react';
import { GannetComponentsProvider } from '../provider/provider';
import { useDarkMode } from '../theme/dark-mode';
import { DocumentList } from './document-list';
import { everyType } from './every-type';

const { Document } = DocumentList;

const Frame = ({ children }: { children: ReactNode }) => (
	<GannetComponentsProvider darkMode={useDarkMode()}>{children}</GannetComponentsProvider>
);

function EditableDocument({ startsEdited = false, expanded = false }) {
	const [model] = useState(() => {
		const model = new DocumentModel(everyType);
		if (expanded) model.expand();
		return model;
	});
	// Whoever shows a document holds this state; a double click turns it on, and nothing here
	// turns it off.
	const [editing, setEditing] = useState(startsEdited);
	return (
		<Frame>
			<Document value={model} editable editing={editing} onEditStart={() => setEditing(true)} />
		</Frame>
	);
}

function ChangedDocument() {
	const [model] = useState(() => {
		const model = new DocumentModel({ _id: 1, name: 'Sofia', city: 'Varna', visits: 3, tags: ['a'] });
		model.get('name')?.remove();
		// The document already has a field 'tags', so this makes a duplicate name.
		model.get('city')?.rename('tags');
		model.get('visits')?.setInvalid('three', 'Int32', "Value 'three' is not a valid Int32 value");
		return model;
	});
	return (
		<Frame>
			<Document value={model} editable editing />
		</Frame>
	);
}

const narrowStyle = css({ width: 260 });

export default {
	'A document of every type, a double click edits it': () => <EditableDocument expanded />,
	'The same while it is edited': () => <EditableDocument expanded startsEdited />,
	'Removed, renamed to a name that is taken, invalid': ChangedDocument,
	'Read only, with more fields than show': () => {
		// A page shows 25 fields at first, so five of the 30 wait behind the button.
		const [model] = useState(
			() => new DocumentModel(Object.fromEntries(Array.from({ length: 30 }, (_, index) => [`field ${index}`, index]))),
		);
		return (
			<Frame>
				<div className={narrowStyle}>
					<Document value={model} />
				</div>
			</Frame>
		);
	},
};
