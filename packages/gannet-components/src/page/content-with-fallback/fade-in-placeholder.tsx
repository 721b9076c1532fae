/*
 * Puts a placeholder and the content it stands for into one box and gives each its style.
 * ContentWithFallback decides by its timers which of the two is drawn; the callbacks given to it
 * turn that decision into elements, and call content or fallback only when theirs is due.
 */
import { css, cx, keyframes } from '@gannet/kit/page';
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { ContentWithFallback } from './content-with-fallback';

/**
 * The div's own content attribute and its children give way to the functions below, which are
 * called only when there is something to draw.
 */
interface FadeInPlaceholderProps extends Omit<ComponentPropsWithRef<'div'>, 'content' | 'children'> {
	isContentReady: boolean;
	content: () => ReactNode;
	fallback: () => ReactNode;
	contentContainerProps?: ComponentPropsWithRef<'div'>;
	fallbackContainerProps?: ComponentPropsWithRef<'div'>;
}

const relativeStyle = css({ position: 'relative' });
/**
 * Without an end, the animation runs to the opacity the element has by itself.
 */
const fadeInStyle = css({ animation: `${keyframes({ from: { opacity: 0 } })} 0.16s ease-out` });
/**
 * Lies over the box without taking room in it, so the placeholder doesn't give the box its height,
 * and lets clicks through.
 */
const overlayStyle = css({ position: 'absolute', inset: 0, pointerEvents: 'none' });

/** Shows a placeholder over the place of content that takes a while, and fades the content in after it. */
export function FadeInPlaceholder({
	isContentReady,
	content,
	fallback,
	contentContainerProps = {},
	fallbackContainerProps = {},
	className,
	...rest
}: FadeInPlaceholderProps) {
	return (
		<div {...rest} className={cx(relativeStyle, className)}>
			<ContentWithFallback
				isContentReady={isContentReady}
				content={(shouldRender, shouldAnimate) =>
					shouldRender && (
						<div
							{...contentContainerProps}
							className={cx(relativeStyle, shouldAnimate && fadeInStyle, contentContainerProps.className)}
						>
							{content()}
						</div>
					)
				}
				fallback={shouldRender =>
					shouldRender && (
						<div {...fallbackContainerProps} className={cx(overlayStyle, fallbackContainerProps.className)}>
							{fallback()}
						</div>
					)
				}
			/>
		</div>
	);
}
