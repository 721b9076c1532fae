import { type ReactNode, type Ref, useInsertionEffect, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { assignRef } from '../foundation/ref-hooks';

export interface PortalProps {
	children?: ReactNode;
	/** Class of the created element. */
	className?: string;
	/** Element to render into, in place of a new one at the end of the body. */
	container?: HTMLElement | null;
	portalRef?: Ref<HTMLElement>;
}

/** Renders its children elsewhere in the document; for contexts and events they stay where they are. */
export function Portal({ children, className = '', container, portalRef }: PortalProps) {
	const [ownElement] = useState(() => document.createElement('div'));
	const target = container ?? ownElement;

	// The element comes before layout effects: those of the children expect to be in the document.
	useInsertionEffect(() => {
		if (container) return;
		document.body.append(ownElement);
		return () => ownElement.remove();
	}, [container, ownElement]);
	useLayoutEffect(() => {
		ownElement.className = className;
	}, [ownElement, className]);
	useLayoutEffect(() => {
		assignRef(portalRef, target);
		return () => assignRef(portalRef, null);
	}, [portalRef, target]);

	return createPortal(children, target);
}
Portal.displayName = 'Portal';
