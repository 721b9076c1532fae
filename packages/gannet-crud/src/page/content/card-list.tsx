import { css } from '@gannet/gannet-components/page';
import { type KeyboardEvent, type ReactNode, type RefObject, useEffect, useRef } from 'react';
import type { VariableSizeList } from 'react-window';

const frameStyle = css({ height: '100%', minWidth: 0 });
const tabbable =
	':is(button, input, textarea, select, a[href], [contenteditable=true], [tabindex="0"]):not(:disabled, [tabindex="-1"])';

/** What marks a card, for the keys and for whoever looks for it. */
export const cardMark = (index: number) => ({ 'data-card': index, tabIndex: -1 });

interface CardListProps {
	/** Of cards that are drawn only where they are in sight. */
	list?: RefObject<Pick<VariableSizeList, 'scrollToItem'> | null>;
	count: number;
	children: ReactNode;
}

/**
 * All cards are one stop for Tab. The arrow keys lead from card to card, Enter leads into one and Escape back. Inside, Up and
 * Down lead through the fields, Right and Left open and close them, and Tab leads to the buttons.
 */
export function CardList({ list, count, children }: CardListProps) {
	const frame = useRef<HTMLDivElement>(null);
	const before = useRef<HTMLSpanElement>(null);
	const after = useRef<HTMLSpanElement>(null);
	/** The card that the user was in last. */
	const current = useRef(0);
	const isLeaving = useRef(false);
	const findCard = (index: number) => frame.current?.querySelector<HTMLElement>(`[data-card="${index}"]`);

	function goTo(index: number) {
		current.current = Math.max(0, Math.min(index, count - 1));
		const card = findCard(current.current);
		if (card) return card.focus();
		list?.current?.scrollToItem(current.current);
		requestAnimationFrame(() => findCard(current.current)?.focus());
	}

	/** The browser goes on from there, past everything in the cards. */
	function leave({ shiftKey }: KeyboardEvent) {
		isLeaving.current = true;
		(shiftKey ? before : after).current?.focus();
		isLeaving.current = false;
	}

	const enter = () => {
		if (!isLeaving.current) goTo(current.current);
	};

	useEffect(() => {
		const element = frame.current as HTMLElement;
		let focused: Element | null = null;
		const follow = ({ target }: FocusEvent) => {
			focused = target as Element;
			const card = focused.closest<HTMLElement>('[data-card]');
			if (card) current.current = Number(card.dataset.card);
		};
		// The focus stays in the list: a button that was pressed may go with what it did. The user goes on in its card,
		// or in the one that took its place.
		const observer = new MutationObserver(() => {
			if (!focused || focused.isConnected || document.activeElement !== document.body) return;
			focused = null;
			const cards = element.querySelectorAll<HTMLElement>('[data-card]');
			const card = element.querySelector<HTMLElement>(`[data-card="${current.current}"]`) ?? Array.from(cards).at(-1);
			card?.focus({ preventScroll: true });
		});
		element.addEventListener('focusin', follow);
		observer.observe(element, { childList: true, subtree: true });
		return () => {
			element.removeEventListener('focusin', follow);
			observer.disconnect();
		};
	}, []);

	function handleKey(event: KeyboardEvent<HTMLElement>) {
		const target = event.target as HTMLElement;
		const card = target.closest<HTMLElement>('[data-card]');
		const isOthers = event.defaultPrevented || event.nativeEvent.isComposing;
		if (!card || isOthers || event.ctrlKey || event.metaKey || event.altKey) return;
		if (event.key === 'Tab') {
			const stops = card.querySelectorAll(tabbable);
			const isLast = target === card || (!event.shiftKey && target === stops[stops.length - 1]);
			if (isLast) leave(event);
			else if (target.matches('[data-document-element]') && !event.shiftKey) {
				event.preventDefault();
				card
					.querySelector<HTMLElement>(`:is([aria-label="Document actions"], [data-testid=document-footer]) ${tabbable}`)
					?.focus();
			}
			return;
		}
		const isHandled = target === card ? handleCardKey(event.key, card) : handleFieldKey(event.key, target, card);
		if (isHandled) event.preventDefault();
	}

	function handleCardKey(key: string, card: HTMLElement): boolean {
		const index = Number(card.dataset.card);
		const [next, previous] = [index + 1, index - 1];
		const places: Record<string, number> = {
			ArrowDown: next,
			ArrowRight: next,
			ArrowUp: previous,
			ArrowLeft: previous,
			Home: 0,
			End: count - 1,
		};
		if (key in places) goTo(places[key]);
		else if (key === 'Enter') card.querySelector<HTMLElement>('[data-document-element], .cm-content')?.focus();
		else return false;
		return true;
	}

	return (
		// biome-ignore lint/a11y/noStaticElementInteractions: it only hears what happens in the cards
		<div ref={frame} className={frameStyle} onKeyDown={handleKey}>
			{/* biome-ignore lint/a11y/noNoninteractiveTabindex: it leads on to a card at once */}
			{/* biome-ignore lint/a11y/noStaticElementInteractions: it leads on to a card at once */}
			<span ref={before} tabIndex={0} onFocus={enter} />
			{children}
			{/* biome-ignore lint/a11y/noNoninteractiveTabindex: it leads on to a card at once */}
			{/* biome-ignore lint/a11y/noStaticElementInteractions: it leads on to a card at once */}
			<span ref={after} tabIndex={0} onFocus={enter} />
		</div>
	);
}

/** Inputs and editors have these keys to themselves, but for the way back to the card. */
function handleFieldKey(key: string, target: HTMLElement, card: HTMLElement): boolean {
	if (key === 'Escape') {
		card.focus();
		return true;
	}
	if (!target.matches('[data-document-element]')) return false;
	const fields = Array.from(card.querySelectorAll<HTMLElement>('[data-document-element]'));
	const position = fields.indexOf(target);
	const caret = target.querySelector<HTMLElement>('button[aria-pressed]');
	const isOpen = caret?.getAttribute('aria-pressed') === 'true';
	if (key === 'ArrowDown') fields[position + 1]?.focus();
	else if (key === 'ArrowUp') fields[position - 1]?.focus();
	else if (key === 'ArrowRight' && caret && !isOpen) caret.click();
	else if (key === 'ArrowLeft' && isOpen) caret?.click();
	else return false;
	return true;
}
