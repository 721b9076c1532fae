/*
 * Pairs event names, as runtime constants, with the argument tuples that type their emitters and
 * listeners. An element passes most of its events up through its parents with the same arguments,
 * so a listener on an ancestor learns from the first argument where the change happened. Both
 * imports are types only and vanish at runtime, so `element.ts` can load these constants without a
 * circular import.
 */
import type { Document } from './document';
import type { Element } from './element';

/**
 * `as const` keeps each value a literal type that can index `ElementEventArguments`. `Element`
 * emits the same strings as literals, so a changed value has to change there and in the argument
 * map too.
 */
export const ElementEvents = {
	Added: 'Element::Added',
	Edited: 'Element::Edited',
	Removed: 'Element::Removed',
	Reverted: 'Element::Reverted',
	Converted: 'Element::Converted',
	Invalid: 'Element::Invalid',
	Valid: 'Element::Valid',
	Expanded: 'Element::Expanded',
	Collapsed: 'Element::Collapsed',
	VisibleElementsChanged: 'Element::VisibleElementsChanged',
} as const;

/**
 * The prefix matters: `Element::VisibleElementsChanged` bubbles up to the document as well, with
 * other arguments than `Document::VisibleElementsChanged`.
 */
export const DocumentEvents = {
	Cancel: 'Document::Cancel',
	Expanded: 'Document::Expanded',
	Collapsed: 'Document::Collapsed',
	VisibleElementsChanged: 'Document::VisibleElementsChanged',
	EditingStarted: 'Document::EditingStarted',
	EditingFinished: 'Document::EditingFinished',
	MarkedForDeletion: 'Document::MarkedForDeletion',
	DeletionFinished: 'Document::DeletionFinished',
	UpdateStarted: 'Document::UpdateStarted',
	UpdateSuccess: 'Document::UpdateSuccess',
	UpdateBlocked: 'Document::UpdateBlocked',
	UpdateError: 'Document::UpdateError',
	RemoveStarted: 'Document::RemoveStarted',
	RemoveSuccess: 'Document::RemoveSuccess',
	RemoveError: 'Document::RemoveError',
} as const;

/** The arguments of each event that elements emit and that their ancestors hear as well, but for the first two. */
export interface ElementEventArguments {
	'Element::Expanded': [element: Element];
	'Element::Collapsed': [element: Element];
	'Element::Added': [element: Element, parent: Element | Document];
	'Element::Removed': [element: Element, parent: Element | Document];
	'Element::Edited': [element: Element];
	'Element::Reverted': [element: Element];
	'Element::Converted': [element: Element];
	'Element::Invalid': [element: Element];
	'Element::Valid': [element: Element];
	'Element::VisibleElementsChanged': [element: Element, root: Element | Document | undefined];
}

/**
 * Includes the element events because `_bubbleUp` hands them on to a parent that may be a
 * document. An empty tuple means that listeners get no arguments.
 */
export interface DocumentEventArguments extends ElementEventArguments {
	'Document::Cancel': [];
	'Document::Expanded': [];
	'Document::Collapsed': [];
	'Document::VisibleElementsChanged': [document: Document];
	'Document::EditingStarted': [];
	'Document::EditingFinished': [];
	'Document::MarkedForDeletion': [];
	'Document::DeletionFinished': [];
	'Document::UpdateStarted': [];
	'Document::UpdateSuccess': [updatedDocument: unknown];
	'Document::UpdateBlocked': [];
	'Document::UpdateError': [error: Error, errInfo: unknown];
	'Document::RemoveStarted': [];
	'Document::RemoveSuccess': [];
	'Document::RemoveError': [error: Error, errInfo: unknown];
}
