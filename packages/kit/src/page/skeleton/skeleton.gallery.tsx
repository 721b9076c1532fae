/*
 * Shows the placeholder bar in each of its sizes, and the paragraph with a header or without
 * animation.
 */
import { ParagraphSkeleton, Skeleton, skeletonSizes } from './skeleton';

export default {
	Sizes: () =>
		Object.values(skeletonSizes).map(size => <Skeleton key={size} size={size} style={{ marginBottom: 8 }} />),
	Paragraph: () => <ParagraphSkeleton withHeader />,
	'Without animation': () => <ParagraphSkeleton enableAnimations={false} />,
};
