import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useDarkModeTheme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import type { Align, Justify } from '../popover/placement';
import { Popover } from '../popover/popover';
import type { TooltipProps } from '../tooltip/tooltip';
import { Beacon } from './beacon';
import { TooltipContent } from './tooltip-content';

export interface GuideCueProps
	extends Omit<TooltipProps, 'title' | 'trigger' | 'triggerEvent' | 'align' | 'justify' | 'className' | 'onClose'> {
	open: boolean;
	/** Asked to close with false. */
	setOpen: (open: boolean) => void;
	/** What the cue points at. */
	refEl: RefObject<Element | null>;
	/** Steps of the tour. A cue of a single step stands alone. */
	numberOfSteps: number;
	currentStep?: number;
	title?: ReactNode;
	buttonText?: string;
	/** Called once the cue has closed, so that the owner can go on to the next one. */
	onPrimaryButtonClick?: () => void;
	/** The same for a tour that the user leaves. */
	onDismiss?: () => void;
	tooltipAlign?: TooltipProps['align'];
	tooltipJustify?: Justify;
	beaconAlign?: Align;
	tooltipClassName?: string;
}

// The beacon lies over the element, which can be used all the same.
const clickThroughStyle = css({ pointerEvents: 'none' });

/** Milliseconds from one part of a step to the next. */
const dialogDelay = 400;
const beaconDelay = 100;

/** The beacon comes ahead of the dialog, and leaves after it. */
function useStepParts(open: boolean) {
	const [beacon, setBeacon] = useState(false);
	const [dialog, setDialog] = useState(false);
	useEffect(() => {
		if (open) setBeacon(true);
		else setDialog(false);
		const timer = setTimeout(() => (open ? setDialog(true) : setBeacon(false)), open ? dialogDelay : beaconDelay);
		return () => clearTimeout(timer);
	}, [open]);
	return { beacon, dialog };
}

/** Shows the user one element and says something about it, alone or as a step of a tour. */
export function GuideCue({
	open,
	setOpen,
	refEl,
	numberOfSteps,
	currentStep = 1,
	buttonText = numberOfSteps <= 1 || currentStep === numberOfSteps ? 'Got it' : 'Next',
	onPrimaryButtonClick,
	onDismiss,
	tooltipAlign = 'top',
	tooltipJustify = 'middle',
	beaconAlign = 'center-horizontal',
	tooltipClassName,
	darkMode: ownDarkMode,
	...rest
}: GuideCueProps) {
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const beacon = useRef<HTMLDivElement>(null);
	const shown = useStepParts(open);
	// The cue is drawn a moment later: its element may have come into the page together with it.
	const [isReady, setIsReady] = useState(false);
	useLayoutEffect(() => setIsReady(true), []);
	if (!isReady) return null;

	const isAlone = numberOfSteps <= 1;
	const closeBefore = (callback?: () => void) => () => {
		setOpen(false);
		setTimeout(() => callback?.(), isAlone ? 0 : dialogDelay);
	};
	const dialog = {
		...rest,
		darkMode,
		buttonText,
		onButtonClick: closeBefore(onPrimaryButtonClick),
		setOpen,
		align: tooltipAlign,
		justify: tooltipJustify,
		className: tooltipClassName,
	};
	if (isAlone) return <TooltipContent {...dialog} open={open} refEl={refEl} onClose={onPrimaryButtonClick} />;
	return (
		<>
			<Popover
				active={shown.beacon}
				refEl={refEl}
				align={beaconAlign}
				justify="middle"
				spacing={-12}
				renderMode="top-layer"
				dismissMode="manual"
				className={clickThroughStyle}
			>
				<Beacon ref={beacon} theme={theme} />
			</Popover>
			<TooltipContent
				{...dialog}
				step={{ current: currentStep, of: numberOfSteps, dismiss: closeBefore(onDismiss) }}
				open={shown.dialog}
				refEl={beacon}
				onClose={onDismiss}
			/>
		</>
	);
}
GuideCue.displayName = 'GuideCue';
