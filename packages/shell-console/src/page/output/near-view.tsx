import { addLongText } from '@gannet/desktop-runtime/page';
import { nextTask } from '@gannet/gannet-utils';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

const listeners = new WeakMap<Element, (entry: IntersectionObserverEntry) => void>();
let observer: IntersectionObserver | undefined;

function observe(element: Element, listener: (entry: IntersectionObserverEntry) => void) {
	observer ??= new IntersectionObserver(
		entries => {
			for (const entry of entries) listeners.get(entry.target)?.(entry);
		},
		{ scrollMargin: '400px' } as IntersectionObserverInit,
	);
	listeners.set(element, listener);
	observer.observe(element);
	return () => {
		listeners.delete(element);
		observer?.unobserve(element);
	};
}

/** What came near and isn't drawn yet. */
const waiting = new Map<Element, () => void>();

let isDrawing = false;

/** One after the other: scrolling goes on in between. What came last is where the user looks now. */
async function drawWaiting() {
	isDrawing = true;
	for (let next = [...waiting].at(-1); next; next = [...waiting].at(-1)) {
		const [element, draw] = next;
		waiting.delete(element);
		draw();
		await nextTask();
	}
	isDrawing = false;
}

function drawSoon(element: Element, draw: () => void) {
	waiting.set(element, draw);
	if (!isDrawing) void drawWaiting();
}

const isSelected = (element: Element) => getSelection()?.containsNode(element, true) ?? false;

const isInUse = (element: Element) => element.contains(document.activeElement) || isSelected(element);

/** What isn't drawn, each with the function that does it at once. */
const undrawn = new Map<Element, () => void>();

/** Only what is drawn gets into the clipboard. What an element draws may have undrawn parts, which then follow in the map. */
function drawSelected() {
	for (const [element, draw] of undrawn) if (isSelected(element)) draw();
}

function addUndrawn(element: Element, draw: () => void) {
	if (!undrawn.size) document.addEventListener('copy', drawSelected, true);
	undrawn.set(element, draw);
	return () => {
		undrawn.delete(element);
		if (!undrawn.size) document.removeEventListener('copy', drawSelected, true);
	};
}

interface NearViewProps {
	/** In pixels, as long as the content isn't drawn. */
	height: number;
	/** Whether that is known to be right. The content needs a moment to find out, and the page mustn't jump meanwhile. */
	isExact?: boolean;
	/** Whether the content is drawn before it is known where it stands. */
	startsDrawn?: boolean;
	/** The text of the content, for "Find" to search while it isn't drawn. */
	read(): string;
	/** Told when the content is no longer drawn. */
	onHide?(height: number): void;
	children: ReactNode;
}

/** Draws its content only near the part of the page that can be seen. */
export function NearView({ height, isExact = false, startsDrawn = false, read, onHide, children }: NearViewProps) {
	const ref = useRef<HTMLDivElement>(null);
	const [isDrawn, setIsDrawn] = useState(startsDrawn);
	const [lastHeight, setLastHeight] = useState(height);
	const latest = useRef({ isDrawn, read, onHide });
	useLayoutEffect(() => {
		latest.current = { isDrawn, read, onHide };
	});
	useLayoutEffect(() => {
		if (!ref.current) return;
		return observe(ref.current, ({ isIntersecting, target, boundingClientRect }) => {
			// A view that isn't displayed at all has no place.
			if (!boundingClientRect.width || (!isIntersecting && isInUse(target))) return;
			if (isIntersecting) {
				// What is drawn may be about to go: it was out of view a moment ago.
				if (latest.current.isDrawn) setIsDrawn(true);
				else drawSoon(target, () => setIsDrawn(true));
				return;
			}
			waiting.delete(target);
			if (latest.current.isDrawn) {
				setLastHeight(boundingClientRect.height);
				latest.current.onHide?.(boundingClientRect.height);
			}
			setIsDrawn(false);
		});
	}, []);
	useLayoutEffect(() => {
		if (!ref.current || isDrawn) return;
		const draw = () => flushSync(() => setIsDrawn(true));
		const removeUndrawn = addUndrawn(ref.current, draw);
		const removeText = addLongText(ref.current, { read: () => latest.current.read(), draw });
		return () => {
			removeUndrawn();
			removeText();
		};
	}, [isDrawn]);
	return (
		<div
			ref={ref}
			style={isDrawn ? { minHeight: isExact ? height : undefined } : { height: isExact ? height : lastHeight }}
		>
			{isDrawn && children}
		</div>
	);
}
