import { VisuallyHidden } from '@gannet/gannet-components/page';
import { type ComponentType, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useConnectionActions, useEditedConnection } from './hooks';

/** Loads what only people who edit a connection or open one need. */
export const loadConnectionEditor = () => Promise.all([import('./edit-connection-modal'), import('./prepare-options')]);

/** The editor of connections, from the first one on that is edited */
export function ConnectionEditor() {
	const { isOpen, item } = useEditedConnection();
	const [Modal, setModal] = useState<ComponentType>();
	if (!item) return null;
	if (Modal) return <Modal />;
	return isOpen && <TypeAhead connectionId={item.info.id} onLoad={Modal => setModal(() => Modal)} />;
}

interface TypeAheadProps {
	connectionId: string;
	onLoad: (Modal: ComponentType) => void;
}

/** Loads the editor. What somebody types or pastes until it is there is written into it then. */
function TypeAhead({ connectionId, onLoad }: TypeAheadProps) {
	const { cancelEditConnection } = useConnectionActions();
	const field = useRef<HTMLTextAreaElement>(null);
	const latestOnLoad = useRef(onLoad);
	useLayoutEffect(() => {
		const opener = document.activeElement as HTMLElement | null;
		field.current?.focus();
		loadConnectionEditor().then(([{ EditConnectionModal }]) => {
			const text = field.current?.value;
			if (text === undefined) return; // cancelled
			opener?.focus(); // where the dialog gives it back to
			flushSync(() => latestOnLoad.current(EditConnectionModal));
			if (text) writeInDialog(text);
		}, reportError);
		return () => {
			if (document.activeElement === field.current) opener?.focus();
		};
	}, []);
	return (
		<VisuallyHidden>
			<textarea
				ref={field}
				aria-label="URI"
				autoComplete="off"
				spellCheck={false}
				onKeyDown={event => {
					if (event.key === 'Escape') cancelEditConnection(connectionId);
					if (event.key === 'Enter') event.preventDefault(); // no line break belongs into a connection string
				}}
			/>
		</VisuallyHidden>
	);
}

/** Writes the text into the field of the dialog that has the focus or gets it first. */
function writeInDialog(text: string) {
	const write = () => {
		if (!document.activeElement?.matches('[role=dialog] :is(input, textarea)')) return;
		removeEventListener('focusin', write);
		// Once the text that it takes the place of is selected.
		queueMicrotask(() => document.execCommand('insertText', false, text));
	};
	addEventListener('focusin', write);
	write();
}
