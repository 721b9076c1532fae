import { createContext, type ReactNode, useContext, useLayoutEffect, useRef, useState } from 'react';
import type { Cue } from './guide-cue-manager';

export interface GuideCueCallbacks {
	/** Told of each cue that the user has read. */
	onNext: (cue: Cue) => void;
	/** Told of the step at which the user left a group. */
	onNextGroup: (cue: Cue & { groupSteps: number }) => void;
}

const GuideCueContext = createContext<GuideCueCallbacks>({ onNext() {}, onNextGroup() {} });

/** Cues keep one record for ever, which always calls the newest callbacks. */
export function GuideCueProvider({ children, ...callbacks }: Partial<GuideCueCallbacks> & { children?: ReactNode }) {
	const latest = useRef(callbacks);
	useLayoutEffect(() => {
		latest.current = callbacks;
	});
	const [record] = useState<GuideCueCallbacks>(() => ({
		onNext: cue => latest.current.onNext?.(cue),
		onNextGroup: cue => latest.current.onNextGroup?.(cue),
	}));
	return <GuideCueContext value={record}>{children}</GuideCueContext>;
}

export const useGuideCueCallbacks = () => useContext(GuideCueContext);
