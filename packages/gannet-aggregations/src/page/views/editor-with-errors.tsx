import { VisuallyHidden } from '@gannet/gannet-components/page';
import { type ReactNode, useState } from 'react';

interface EditorWithErrorsProps {
	/** What is wrong with the text. Whatever shows it must not tell it by itself. */
	error: string | undefined;
	className?: string;
	children: ReactNode;
}

/** At each pause in typing an error would interrupt whoever listens. It is told once the editor is left. */
export function EditorWithErrors({ error, className, children }: EditorWithErrorsProps) {
	const [isInside, setIsInside] = useState(false);
	return (
		// biome-ignore lint/a11y/noStaticElementInteractions: it only hears where the focus is
		<div className={className} onFocus={() => setIsInside(true)} onBlur={() => setIsInside(false)}>
			{children}
			<VisuallyHidden role="status">{!isInside && error}</VisuallyHidden>
		</div>
	);
}
