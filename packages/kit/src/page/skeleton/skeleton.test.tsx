/*
 * Renders a paragraph placeholder and asks the browser itself which animations belong to it.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { ParagraphSkeleton } from './skeleton';

test('the bars shimmer in step unless they are told not to', async () => {
	const animations = async (enableAnimations?: boolean) => {
		const { container } = await render(<ParagraphSkeleton enableAnimations={enableAnimations} />);
		return container.getAnimations({ subtree: true }).map(animation => (animation as CSSAnimation).animationName);
	};
	// One for each line; without withHeader there is no fourth bar.
	expect(await animations()).toEqual(['SkeletonShimmer', 'SkeletonShimmer', 'SkeletonShimmer']);
	expect(await animations(false)).toEqual([]);
});
