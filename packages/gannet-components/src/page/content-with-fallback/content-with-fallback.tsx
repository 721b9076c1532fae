import { type ReactNode, useEffect, useState } from 'react';

type Stage = 'Nothing' | 'Fallback' | 'Content' | 'ContentAnimated';

interface ContentWithFallbackProps {
	isContentReady: boolean;
	content: (shouldRender: boolean, shouldAnimate: boolean) => ReactNode;
	fallback: (shouldRender: boolean) => ReactNode;
	/** Milliseconds that the fallback stays once the content is ready. */
	contentAfterFallbackTimeout?: number;
	/** Milliseconds that the content has to be ready in, so that no fallback shows. */
	fallbackTimeout?: number;
}

/** Draws a fallback only where the content takes a while, and then long enough not to flash. */
export function ContentWithFallback({
	isContentReady,
	content,
	fallback,
	contentAfterFallbackTimeout = 200,
	fallbackTimeout = 30,
}: ContentWithFallbackProps) {
	const [stage, setStage] = useState<Stage>('Nothing');
	if (stage === 'Nothing' && isContentReady) setStage('Content');
	useEffect(() => {
		const moveOn = (next: Stage, wait: number) => {
			const timer = setTimeout(setStage, wait, next);
			return () => clearTimeout(timer);
		};
		if (stage === 'Nothing' && !isContentReady) return moveOn('Fallback', fallbackTimeout);
		if (stage === 'Fallback' && isContentReady) return moveOn('ContentAnimated', contentAfterFallbackTimeout);
	}, [stage, isContentReady, fallbackTimeout, contentAfterFallbackTimeout]);

	return (
		<>
			{content(stage === 'Content' || stage === 'ContentAnimated', stage === 'ContentAnimated')}
			{fallback(stage === 'Fallback')}
		</>
	);
}
