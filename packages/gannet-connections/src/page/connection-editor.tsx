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

/** Loads the editor, and hands it what somebody types or pastes until it is there, up to Enter. */
function TypeAhead({ connectionId, onLoad }: TypeAheadProps) {
	const { cancelEditConnection } = useConnectionActions();
	const field = useRef<HTMLTextAreaElement>(null);
	const latestOnLoad = useRef(onLoad);
	useLayoutEffect(() => {
		const opener = document.activeElement as HTMLElement | null;
		field.current?.focus();
		loadConnectionEditor().then(([{ EditConnectionModal }]) => {
			if (!field.current) return; // cancelled
			const { value, readOnly: isEntered } = field.current;
			opener?.focus(); // where the dialog gives it back to
			flushSync(() => latestOnLoad.current(EditConnectionModal));
			if (value || isEntered) writeInDialog(value, isEntered);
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
					if (event.nativeEvent.isComposing) return;
					if (event.key === 'Escape') cancelEditConnection(connectionId);
					if (event.key !== 'Enter') return;
					event.preventDefault();
					// The key that has opened the editor may still be held down.
					if (!event.repeat) event.currentTarget.readOnly = true;
				}}
			/>
		</VisuallyHidden>
	);
}

/** Writes the text into the field of the dialog that has the focus or gets it first, and submits its form if asked to. */
function writeInDialog(text: string, isEntered: boolean) {
	const write = () => {
		const field = document.activeElement;
		if (!field?.matches('[role=dialog] :is(input, textarea)')) return;
		removeEventListener('focusin', write);
		// The text is written once the one is selected whose place it takes.
		queueMicrotask(() => {
			if (text) document.execCommand('insertText', false, text);
			// The form is sent once it knows the text.
			if (isEntered) setTimeout(() => (field as HTMLInputElement).form?.requestSubmit());
		});
	};
	addEventListener('focusin', write);
	write();
}
