/*
 * Gallery examples of the icon button, one row for its sizes and one for its states and link form.
 * Example supplies the label and glyph, and the properties spread after the label vary each
 * button.
 */
import { css } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { IconButton, type IconButtonProps } from './icon-button';

const row = css({ display: 'flex', gap: 12, alignItems: 'center' });

const Example = (props: IconButtonProps) => (
	<IconButton aria-label="Edit" {...props}>
		<Icon glyph="Edit" />
	</IconButton>
);

export default {
	sizes: () => (
		<div className={row}>
			<Example />
			<Example size="large" />
			<Example size="xlarge" />
		</div>
	),
	'active, disabled, link': () => (
		<div className={row}>
			<Example active />
			<Example disabled />
			<Example href="#kit/icon-button" />
		</div>
	),
};
