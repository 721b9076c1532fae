import { useEffect, useRef } from 'react';
import { type TrackFunction, track } from '..';

/** Records an event when a component appears and whenever one of the dependencies changes. */
export function useTrackOnChange(
	callback: (track: TrackFunction) => void,
	dependencies: readonly unknown[],
	{ skipOnMount = false }: { skipOnMount?: boolean } = {},
): void {
	const latest = useRef(callback);
	latest.current = callback;
	const isFirst = useRef(true);
	useEffect(() => {
		const isSkipped = skipOnMount && isFirst.current;
		isFirst.current = false;
		if (!isSkipped) latest.current(track);
	}, [...dependencies, skipOnMount]);
}

export const ExperimentTestName = {
	earlyJourneyIndexesGuidance: 'EARLY_JOURNEY_INDEXES_GUIDANCE_20250328',
} as const;

/** Records that the user has met an experiment. */
export function useFireExperimentViewed({
	testName,
	shouldFire = true,
}: {
	testName: (typeof ExperimentTestName)[keyof typeof ExperimentTestName];
	shouldFire?: boolean;
}): void {
	useTrackOnChange(
		track => {
			if (shouldFire) track('Experiment Viewed', { test_name: testName });
		},
		[shouldFire, testName],
	);
}
