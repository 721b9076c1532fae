import { css } from '@gannet/kit/page';
import { Icon } from '../wrappers/icon';
import { IconButton } from '../wrappers/links';

/** The button is higher than a line of text and must not spread it. */
const linkStyle = css({ marginTop: -8, marginBottom: -8 });

/** A link to the documentation of what stands before it. */
export const InlineInfoLink = (props: { 'aria-label': string; href: string; 'data-testid'?: string }) => (
	<IconButton {...props} as="a" target="_blank" className={linkStyle}>
		<Icon glyph="InfoWithCircle" size="small" />
	</IconButton>
);
