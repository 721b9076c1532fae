/*
 * Draws grey bars in place of content that is still loading, singly or as a paragraph. The class
 * of a bar is put together from the common look, the gradient of the theme, the height and, unless
 * switched off, the animation. The paragraph settles the theme once and hands it to its bars
 * through a provider.
 */
import type { ComponentProps } from 'react';
import { palette } from '../foundation/palette';
import { PalisadeProvider, useDarkModeTheme } from '../foundation/provider';
import { css, cx, injectGlobal } from '../foundation/style-instance';
import { spacing } from '../tokens/tokens';
import { skeletonLayouts } from './skeleton-layouts';

const { gray } = palette;

export const skeletonSizes = { Small: 'small', Default: 'default', Large: 'large' } as const;

interface LoaderProps extends ComponentProps<'div'> {
	/** Whether the bars shimmer; they do unless this is false. */
	enableAnimations?: boolean;
	darkMode?: boolean;
}

export interface SkeletonProps extends LoaderProps {
	size?: (typeof skeletonSizes)[keyof typeof skeletonSizes];
}

// Only the end is given, so each round starts from the position that look sets, 50vw.
injectGlobal({ '@keyframes SkeletonShimmer': { to: { backgroundPosition: '100vw 0' } } });

// The gradient is fixed to the viewport, so all bars on the screen shimmer in step.
const look = css({
	width: '100%',
	borderRadius: spacing[150],
	backgroundAttachment: 'fixed',
	backgroundSize: '100vw 100%',
	backgroundPosition: '50vw 0',
});

const shimmer = css({ animation: 'SkeletonShimmer 1.5s linear infinite' });

/**
 * The highlight has no stop of its own and so falls midway between the other two, at 50%.
 */
const gradient = (base: string, highlight: string) =>
	css({ backgroundImage: `linear-gradient(110deg, ${base} 35%, ${highlight}, ${base} 65%)` });

const colors = {
	light: gradient(gray.light2, gray.light3),
	dark: gradient(gray.dark2, gray.dark1),
};

/**
 * The keys are the values of skeletonSizes; a size added there needs its height here.
 */
const sizes = {
	small: css({ height: spacing[400] }),
	default: css({ height: spacing[800] }),
	large: css({ height: spacing[1200] }),
};

/** A bar that stands for content which is still loading. */
export function Skeleton({ enableAnimations = true, size = 'default', darkMode, className, ...rest }: SkeletonProps) {
	const { theme } = useDarkModeTheme(darkMode);
	// A caller can override aria-hidden, which stands before the spread, while className is joined
	// to the bar's own classes instead of replacing them.
	return (
		<div
			aria-hidden
			{...rest}
			className={cx(look, colors[theme], sizes[size], enableAnimations && shimmer, className)}
		/>
	);
}
Skeleton.displayName = 'Skeleton';

const { paragraph, paragraphHeader: header, paragraphLine: line, paragraphLastLine: lastLine } = skeletonLayouts;

/** Bars in the shape of a paragraph, which tell assistive technology that they are loading. */
export function ParagraphSkeleton({
	darkMode,
	enableAnimations,
	withHeader = false,
	className,
	...rest
}: LoaderProps & { withHeader?: boolean }) {
	const { darkMode: isDark } = useDarkModeTheme(darkMode);
	// Here aria-busy stands after the spread, so a caller can't take it away. An undefined
	// enableAnimations is passed on as it is, and the default in Skeleton turns it into true.
	return (
		<PalisadeProvider darkMode={isDark}>
			<div {...rest} className={cx(paragraph, className)} aria-busy>
				{withHeader && (
					<Skeleton
						enableAnimations={enableAnimations}
						className={header}
						data-testid="pal-paragraph-skeleton-header"
					/>
				)}
				<Skeleton enableAnimations={enableAnimations} size="small" className={line} />
				<Skeleton enableAnimations={enableAnimations} size="small" className={line} />
				<Skeleton enableAnimations={enableAnimations} size="small" className={lastLine} />
			</div>
		</PalisadeProvider>
	);
}
ParagraphSkeleton.displayName = 'ParagraphSkeleton';
