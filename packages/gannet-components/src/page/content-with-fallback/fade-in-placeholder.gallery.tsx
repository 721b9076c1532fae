/*
 * Shows the two ways content can arrive: after 10 ms, before a placeholder would appear, and after
 * 2000 ms, with one.
 */
import { Body, Button, ParagraphSkeleton } from '@gannet/kit/page';
import { useEffect, useState } from 'react';
import { FadeInPlaceholder } from './fade-in-placeholder';

function Late({ wait }: { wait: number }) {
	const [isReady, setIsReady] = useState(false);
	useEffect(() => {
		const timer = setTimeout(setIsReady, wait, true);
		return () => clearTimeout(timer);
	}, [wait]);
	return (
		<FadeInPlaceholder
			style={{ height: 100 }}
			isContentReady={isReady}
			content={() => <Body>Ready after {wait} ms</Body>}
			fallback={() => <ParagraphSkeleton />}
		/>
	);
}

export default {
	'Content that comes late': () => {
		// A new key mounts both anew, so they start unready again. The keys can't meet: run 0
		// gives 0 and -1, run 1 gives 1 and -2.
		const [run, setRun] = useState(0);
		return (
			<>
				<Late key={run} wait={10} />
				<Late key={-run - 1} wait={2000} />
				<Button onClick={() => setRun(run + 1)}>Again</Button>
			</>
		);
	},
};
