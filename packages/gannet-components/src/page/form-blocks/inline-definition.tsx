/*
 * Wraps its children in a span with a dotted line below and hands that span to a tooltip as the
 * trigger, with the definition as the tooltip's content.
 */
import { Body, css, cx, Tooltip, type TooltipProps } from '@gannet/kit/page';
import type { ComponentPropsWithRef, ReactNode } from 'react';

const dots = 'radial-gradient(circle, currentcolor 1px, transparent 1px)';
const termStyle = css({ paddingBottom: 2, background: `${dots} 0 100% / 3px 2px repeat-x` });
const bubbleStyle = css({ maxWidth: 'none' });
const definitionStyle = css({ maxWidth: 360 });

/** A term that explains itself under the pointer. */
export function InlineDefinition({
	definition,
	tooltipProps,
	children,
	className,
	...rest
}: ComponentPropsWithRef<'span'> & { definition: ReactNode; tooltipProps?: TooltipProps }) {
	// The caller's `tooltipProps` follow the defaults and so replace `justify` or `spacing`;
	// `className` is merged instead, and `trigger` stays the span.
	return (
		<Tooltip
			justify="middle"
			spacing={5}
			{...tooltipProps}
			className={cx(bubbleStyle, tooltipProps?.className)}
			trigger={
				<span {...rest} className={cx(termStyle, className)}>
					{children}
				</span>
			}
		>
			<Body as="div" className={definitionStyle}>
				{definition}
			</Body>
		</Tooltip>
	);
}
