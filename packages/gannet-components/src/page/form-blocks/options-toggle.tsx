/*
 * Draws a button that reports clicks to its owner and shows the state the owner passes in
 * `isExpanded`; it keeps no state of its own. The visible text, the accessible name and the caret
 * follow that flag. A `notice` becomes the button's title, and while the options are hidden it
 * also adds a dot at the right edge.
 */
import { css, cx, palette, spacing } from '@gannet/kit/page';
import { mergeProps } from 'react-aria';
import { useFocusRing } from '../interaction/focus-ring';
import { Icon } from '../wrappers/icon';
import { Link } from '../wrappers/links';

const rowStyle = css({ textAlign: 'center' });
const toggleStyle = css({
	padding: `${spacing[100]}px ${spacing[200]}px`,
	border: 'none',
	background: 'transparent',
	'& > span': { display: 'flex', alignItems: 'center', justifyContent: 'center' },
});

/** Something among the hidden options counts. */
const markedStyle = css({
	position: 'relative',
	'&::after': {
		content: '""',
		position: 'absolute',
		top: 2,
		left: 'calc(100% - 12px)',
		width: 8,
		height: 8,
		borderRadius: 4,
		backgroundColor: palette.blue.base,
	},
});

/** Shows and hides the options that `aria-controls` names. */
export function OptionsToggle({
	isExpanded,
	onToggleOptions,
	label = () => 'Options',
	'aria-label': ariaLabel = expanded => (expanded ? 'Fewer Options' : 'More Options'),
	notice,
	...rest
}: {
	isExpanded: boolean;
	/**
	 * Called without the click event or the new state, so the owner has to flip `isExpanded`
	 * itself.
	 */
	onToggleOptions: () => void;
	label?: (isExpanded: boolean) => string;
	'aria-label'?: (isExpanded: boolean) => string;
	/** What is to be known of the options while they are hidden, too. */
	notice?: string;
	'aria-controls': string;
	id?: string;
	'data-testid'?: string;
}) {
	// The toggle keeps its width when its text changes.
	const characters = Math.max(label(true).length, label(false).length);
	// The default label has 7 characters in both states, which gives `calc(7ch + 24px)`. `ch` is
	// the width of a "0", so the result fits the text only roughly.
	return (
		<div className={rowStyle} style={{ width: `calc(${characters}ch + 24px)` }}>
			<Link
				as="button"
				type="button"
				hideExternalIcon
				{...mergeProps(useFocusRing(), { className: cx(toggleStyle, notice && !isExpanded && markedStyle) })}
				{...rest}
				aria-label={ariaLabel(isExpanded)}
				aria-expanded={isExpanded}
				title={notice}
				onClick={() => onToggleOptions()}
			>
				{label(isExpanded)}
				<Icon glyph={isExpanded ? 'CaretDown' : 'CaretRight'} role="presentation" />
			</Link>
		</div>
	);
}
