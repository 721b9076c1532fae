import {
	GuideCue as KitGuideCue,
	type GuideCueProps as KitGuideCueProps,
	useDomListener,
	useIsInView,
} from '@gannet/kit/page';
import {
	createContext,
	type ReactNode,
	type RefCallback,
	useCallback,
	useContext,
	useEffect,
	useLayoutEffect,
	useMemo,
	useRef,
	useState,
} from 'react';
import { type Cue, enqueueCue, finishAllCues, finishCue } from './cue-queue';

export type OnNextCue = (cue: { cueId: string; step: number }) => void;

const OnNextContext = createContext<OnNextCue>(() => {});

/** Is told of each cue that the user has read. */
export function GuideCueProvider({ onNext, children }: { onNext?: OnNextCue; children?: ReactNode }) {
	const latest = useRef(onNext);
	useLayoutEffect(() => {
		latest.current = onNext;
	});
	const [tell] = useState(() => (cue: Parameters<OnNextCue>[0]) => latest.current?.(cue));
	return <OnNextContext value={tell}>{children}</OnNextContext>;
}

export interface GuideCueProps
	extends Pick<
		KitGuideCueProps,
		'title' | 'buttonText' | 'tooltipAlign' | 'tooltipJustify' | 'onPrimaryButtonClick' | 'darkMode'
	> {
	/** By this name the window remembers that the user has seen the cue. */
	cueId: string;
	description: ReactNode;
	/** Draws the element that the cue is about; it has to take the ref. */
	trigger: (props: { ref: RefCallback<HTMLElement> }) => ReactNode;
}

/** Tells the user once in their life about an element, as soon as it is in sight and no other cue shows. */
export function GuideCue({ cueId, description, trigger, onPrimaryButtonClick, ...rest }: GuideCueProps) {
	const anchor = useRef<HTMLElement>(null);
	const setAnchor = useCallback((element: HTMLElement | null) => {
		anchor.current = element;
	}, []);
	const isInView = useIsInView(anchor, { threshold: 0.5, initially: false });
	const [isOpen, setIsOpen] = useState(false);
	const cue = useMemo<Cue>(() => ({ cueId, setOpen: setIsOpen }), [cueId]);
	const onNext = useContext(OnNextContext);

	useEffect(() => (isInView ? enqueueCue(cue) : undefined), [isInView, cue]);

	const finish = () => {
		finishCue(cue);
		onNext({ cueId, step: 1 });
	};
	useDomListener(
		'mousedown',
		({ target }) => {
			if (!(target instanceof Element) || target.closest(`[data-cueid="${CSS.escape(cueId)}"]`)) return;
			if (anchor.current?.contains(target)) finish();
			else finishAllCues();
		},
		{ enabled: isOpen },
	);

	return (
		<>
			{trigger({ ref: setAnchor })}
			{isInView && (
				<KitGuideCue
					{...rest}
					open={isOpen}
					setOpen={setIsOpen}
					refEl={anchor}
					numberOfSteps={1}
					data-cueid={cueId}
					onPrimaryButtonClick={() => {
						onPrimaryButtonClick?.();
						finish();
					}}
				>
					{description}
				</KitGuideCue>
			)}
		</>
	);
}
