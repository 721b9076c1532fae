import { Children, isValidElement, type ReactNode } from 'react';
import { makeOnceLogger } from './once-logger';

const logger = makeOnceLogger();

export const isPresent = <T>(value: T): value is NonNullable<T> => value != null;

/** Parents recognise their parts by display name, also behind a component that forwards its ref. */
export function isElementOfComponent(element: ReactNode, displayName: string): boolean {
	if (!isValidElement(element)) return false;
	const type = element.type as { displayName?: string; render?: { displayName?: string } };
	return type.displayName === displayName || type.render?.displayName === displayName;
}

export function pickChildrenOfTypes(children: ReactNode, displayNames: string[]): ReactNode[] {
	const given = Children.toArray(children);
	const picked = given.filter(child => displayNames.some(name => isElementOfComponent(child, name)));
	if (picked.length < given.length) {
		logger.error(`Children must be one of: ${displayNames.join(', ')}`, 'Received children: ', children);
	}
	return picked;
}

/** The text that a node shows, without what components inside it would add. */
export function textOfNode(node: ReactNode): string {
	if (typeof node === 'string' || typeof node === 'number') return String(node).trim();
	if (Array.isArray(node)) return node.map(textOfNode).join(' ').trim();
	if (isValidElement<{ children?: ReactNode }>(node)) return textOfNode(node.props.children);
	return '';
}
