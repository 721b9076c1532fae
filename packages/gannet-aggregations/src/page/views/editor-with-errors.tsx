import { VisuallyHidden } from '@gannet/gannet-components/page';
import { type ReactNode, useEffect, useState } from 'react';

interface EditorWithErrorsProps {
	/** What is wrong with the text. Whatever shows it must not tell it by itself. */
	error: string | undefined;
	className?: string;
	children: ReactNode;
}

/**
 * Has screen readers tell the error once the user leaves the editors: at each pause in typing it would interrupt them.
 */
export function EditorWithErrors({ error, className, children }: EditorWithErrorsProps) {
	const isTyping = useIsTyping();
	return (
		<div className={className}>
			{children}
			<VisuallyHidden role="status">{!isTyping && error}</VisuallyHidden>
		</div>
	);
}

const isEditor = (target: EventTarget | null) => target instanceof Element && target.closest('.cm-editor') !== null;

/** Whether the focus is in any editor: what is typed in one stage may be wrong for another. */
function useIsTyping(): boolean {
	const [isTyping, setIsTyping] = useState(() => isEditor(document.activeElement));
	useEffect(() => {
		const enter = ({ target }: FocusEvent) => setIsTyping(isEditor(target));
		const leave = ({ relatedTarget }: FocusEvent) => setIsTyping(isEditor(relatedTarget));
		document.addEventListener('focusin', enter);
		document.addEventListener('focusout', leave);
		return () => {
			document.removeEventListener('focusin', enter);
			document.removeEventListener('focusout', leave);
		};
	}, []);
	return isTyping;
}
