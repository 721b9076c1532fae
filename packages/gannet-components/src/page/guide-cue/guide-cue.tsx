import {
	GuideCue as KitGuideCue,
	type GuideCueProps as KitGuideCueProps,
	useDomListener,
	useIsInView,
} from '@gannet/kit/page';
import { type ReactNode, type RefCallback, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { isDialogOpen } from '../interaction/is-dialog-open';
import { isField } from '../interaction/is-field';
import { rafraf } from '../interaction/rafraf';
import { useEffectOnChange } from '../interaction/use-effect-on-change';
import { type Cue, guideCueGroups, guideCueManager } from './guide-cue-manager';
import { useGuideCueCallbacks } from './guide-cue-provider';

export interface GuideCueProps
	extends Omit<KitGuideCueProps, 'open' | 'setOpen' | 'refEl' | 'numberOfSteps' | 'currentStep' | 'children'> {
	/** By this name the window remembers that the user has seen the cue. */
	cueId: string;
	/** The tour that the cue is a step of; its place there is `step`, from 1. */
	groupId?: string;
	step?: number;
	description: ReactNode;
	/** Draws the element that the cue is about; it has to take the ref. */
	trigger: (props: { ref: RefCallback<HTMLElement> }) => ReactNode;
	onOpenChange?: (open: boolean) => void;
}

/** An element that the user has picked up by keyboard: the next keys are meant to move and drop it. */
const movedElement = '[aria-roledescription][aria-pressed=true]';

/**
 * Calls back when a cue about the element disturbs nobody, now or later: no field has the focus, nothing is moved by
 * keyboard, no dialog is open, nor anything that the element opens. Gives the function that ends the waiting.
 */
function whenNobodyIsBusy(element: HTMLElement, callback: () => void): () => void {
	let timer: ReturnType<typeof setTimeout>;
	const stop = () => {
		clearTimeout(timer);
		document.removeEventListener('focusout', wait);
	};
	const check = () => {
		const { activeElement } = document;
		if (isField(activeElement) || activeElement?.matches(movedElement)) return;
		if (isDialogOpen() || element.ariaExpanded === 'true') return;
		stop();
		callback();
	};
	// The check waits a little: the focus may be on its way to the next field.
	const wait = () => {
		clearTimeout(timer);
		timer = setTimeout(check, 300);
	};
	document.addEventListener('focusout', wait);
	wait();
	return stop;
}

/** Tells the user once in their life about an element, as soon as it is in sight and no other cue shows. */
export function GuideCue({
	cueId,
	groupId,
	step = 1,
	description,
	trigger,
	onPrimaryButtonClick,
	onDismiss,
	onOpenChange,
	...rest
}: GuideCueProps) {
	const anchor = useRef<HTMLElement>(null);
	const setAnchor = useCallback((element: HTMLElement | null) => {
		anchor.current = element;
	}, []);
	const isInView = useIsInView(anchor, { threshold: 0.5 });
	// After two frames it is known whether the element is in sight.
	const [isPainted, setIsPainted] = useState(false);
	useEffect(() => rafraf(() => setIsPainted(true)), []);
	const [isOpen, setIsOpen] = useState(false);
	const cue = useMemo<Cue>(() => (groupId ? { cueId, groupId, step } : { cueId, step: 1 }), [cueId, groupId, step]);
	const { onNext, onNextGroup } = useGuideCueCallbacks();

	useEffect(() => {
		const element = anchor.current;
		if (!element) return;
		let stopWaiting = () => {};
		const show = (event: Event) => {
			stopWaiting();
			// A cue takes the focus, and the next key that somebody types would press its button.
			if ((event as CustomEvent<Cue>).detail === cue) stopWaiting = whenNobodyIsBusy(element, () => setIsOpen(true));
			else setIsOpen(false);
		};
		guideCueManager.addEventListener('show-cue', show);
		guideCueManager.addCue(cue);
		return () => {
			guideCueManager.removeEventListener('show-cue', show);
			guideCueManager.removeCue(cue);
			stopWaiting();
			setIsOpen(false);
		};
	}, [cue]);
	useEffect(() => {
		if (!isInView) setIsOpen(false);
		guideCueManager.onCueIntersectionChange(isInView, cue);
	}, [isInView, cue]);
	useEffectOnChange(() => onOpenChange?.(isOpen), isOpen);

	const finish = () => {
		guideCueManager.markCueAsVisited(cue);
		guideCueManager.onNext();
		onNext(cue);
	};
	const leaveGroup = () => {
		onDismiss?.();
		if (!groupId) return;
		guideCueManager.markGroupAsVisited(groupId);
		guideCueManager.onNext();
		onNextGroup({ ...cue, groupSteps: guideCueGroups.get(groupId) ?? 0 });
	};

	const anchorId = ['guide-cue', cueId, ...(groupId ? [groupId] : [])].join('-');
	useDomListener(
		'mousedown',
		({ target }) => {
			if (!(target instanceof Element) || target.closest(`[data-cueid="${CSS.escape(anchorId)}"]`)) return;
			setIsOpen(false);
			if (anchor.current?.contains(target)) finish();
			else guideCueManager.markAllCuesAsVisited();
		},
		{ enabled: isOpen },
	);

	return (
		<>
			{trigger({ ref: setAnchor })}
			{isPainted && isInView && (
				<KitGuideCue
					{...rest}
					open={isOpen}
					setOpen={setIsOpen}
					refEl={anchor}
					numberOfSteps={guideCueManager.getCountOfSteps(groupId)}
					currentStep={step}
					data-cueid={anchorId}
					onPrimaryButtonClick={() => {
						onPrimaryButtonClick?.();
						finish();
					}}
					onDismiss={leaveGroup}
				>
					{description}
				</KitGuideCue>
			)}
		</>
	);
}
