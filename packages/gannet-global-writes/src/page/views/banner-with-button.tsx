/*
 * Draws a banner as one row, with the message at the start and the caller's button at the end.
 */
import { Banner, css, spacing } from '@gannet/gannet-components/page';
import type { ComponentProps, ReactNode } from 'react';

const rowStyle = css({ display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: spacing[400] });
/**
 * Lets the text shrink below its widest word, so that a long one can't push the button out.
 */
const textStyle = css({ minWidth: 0 });
const buttonStyle = css({ flexShrink: 0 });

/** Says where the collection stands, and offers what can be done about it. */
export const BannerWithButton = ({
	variant,
	button,
	children,
}: Pick<ComponentProps<typeof Banner>, 'variant' | 'children'> & { button: ReactNode }) => (
	<Banner variant={variant}>
		<div className={rowStyle}>
			<div className={textStyle}>{children}</div>
			<div className={buttonStyle}>{button}</div>
		</div>
	</Banner>
);
