import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { isEscape } from './events';
import { makeOnceLogger } from './once-logger';

const logger = makeOnceLogger();

export interface DomListenerOptions {
	options?: AddEventListenerOptions;
	/** "once" listens for a single event. */
	enabled?: boolean | 'once';
	/** The listener is attached again when one of these changes; a new `element` or `options` alone doesn't do it. */
	dependencies?: readonly unknown[];
	/** The document, when not given. */
	element?: EventTarget | null;
}

/** Listens as long as the component lives, always with the newest callback. */
export function useDomListener<K extends keyof DocumentEventMap>(
	type: K,
	callback: (event: DocumentEventMap[K]) => void,
	{ options, enabled = true, dependencies = [enabled, type], element }: DomListenerOptions = {},
): void {
	const latest = useRef(callback);
	useLayoutEffect(() => {
		latest.current = callback;
	});
	useEffect(() => {
		if (enabled === false) return;
		if (enabled !== true && enabled !== 'once') {
			console.error(`Received value of type ${typeof enabled} for property \`enabled\`. Expected a boolean.`);
			return;
		}
		const target = element ?? document;
		const listener = (event: Event) => latest.current(event as DocumentEventMap[K]);
		const settings = { ...options, once: enabled === 'once' };
		target.addEventListener(type, listener, settings);
		return () => target.removeEventListener(type, listener, settings);
	}, dependencies);
}

/** Of several enabled handlers only the one attached first runs: layers inside one another enable the innermost only. */
export function useEscapeKeyHandler(callback: () => void, options?: DomListenerOptions): void {
	useDomListener(
		'keydown',
		event => {
			if (!isEscape(event)) return;
			event.stopImmediatePropagation();
			callback();
		},
		options,
	);
}

type ElementRef = RefObject<Element | null>;

/**
 * Calls back on a click outside the given elements. Unless propagation is allowed, the click does nothing else:
 * it reaches no other element, and the press before it neither moves the focus nor selects text.
 */
export function useBackdropClick(
	callback: (event: MouseEvent) => void,
	inside: ElementRef | ElementRef[],
	options: { enabled?: boolean; allowPropagation?: boolean } | boolean = {},
): void {
	if (typeof options === 'boolean') {
		logger.warn(
			"useBackdropClick: The 'enabled' boolean argument is deprecated. Please use the 'options' object argument instead.",
		);
	}
	const { enabled = true, allowPropagation = false } = typeof options === 'boolean' ? { enabled: options } : options;
	const isOutside = (event: Event) => ![inside].flat().some(ref => ref.current?.contains(event.target as Node));

	useDomListener(
		'mousedown',
		event => {
			if (allowPropagation || !isOutside(event)) return;
			event.preventDefault();
			event.stopPropagation();
		},
		{ enabled },
	);
	useDomListener(
		'click',
		event => {
			if (!isOutside(event)) return;
			if (!allowPropagation) event.stopPropagation();
			callback(event);
		},
		{ enabled, options: { capture: true } },
	);
}

/** What the callback gave for the last batch of changes below the target. */
export function useMutationWatch<T>(
	target: Node | null,
	options: MutationObserverInit,
	callback: (mutations: MutationRecord[], observer: MutationObserver) => T,
	enabled = true,
): T | undefined {
	const [result, setResult] = useState<T>();
	useEffect(() => {
		if (!target || !enabled) return;
		const observer = new MutationObserver((...batch) => {
			const next = callback(...batch);
			setResult(() => next);
		});
		observer.observe(target, options);
		return () => observer.disconnect();
	}, [target, options, callback, enabled]);
	return result;
}
