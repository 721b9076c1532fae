/*
 * Renders a `div` that takes no visible room but stays readable for screen readers, which
 * `display: none` would prevent.
 */
import type { ComponentPropsWithRef } from 'react';
import { css, cx } from './style-instance';

const hidden = css({
	position: 'absolute',
	width: 1,
	height: 1,
	margin: -1,
	padding: 0,
	border: 0,
	overflow: 'hidden',
	clipPath: 'inset(50%)',
	whiteSpace: 'nowrap',
});

/** For assistive technology only. */
export function VisuallyHidden({ className, ...rest }: ComponentPropsWithRef<'div'>) {
	// Merged last, an Emotion class of the caller's wins over the hiding rules.
	return <div {...rest} className={cx(hidden, className)} />;
}
VisuallyHidden.displayName = 'VisuallyHidden';
