/*
 * Draws one hint as a card, and the header that steps through several. Neither keeps state of its
 * own. The card passes clicks on to the signal hooks and to the signal's own handler, each with
 * what it needs. The header hands the wanted index to its owner, and moves on only when that comes
 * back as currentIndex.
 */
import { Body, css, cx, fontFamilies, palette, spacing, textScales } from '@gannet/kit/page';
import { useSignalHooks } from '../signal-hooks/signal-hooks';
import { useDarkMode } from '../theme/dark-mode';
import { Icon } from '../wrappers/icon';
import { Button, IconButton, Link } from '../wrappers/links';
import type { InsightSignal } from './performance-signals';

const { gray, white } = palette;

const cardStyle = css({ padding: spacing[600] });
const cardGrounds = { light: css({ backgroundColor: white }), dark: css({ backgroundColor: gray.dark4 }) };
const titleStyle = css({
	fontFamily: fontFamilies.default,
	marginBottom: spacing[200],
	fontSize: 16,
	lineHeight: '20px',
	fontWeight: 'bold',
});
/**
 * With a single hint there is no header, and the popover's close button lies in the corner of the
 * card; the margin keeps a long title from running under it.
 */
const besideCloseButtonStyle = css({ marginRight: 18 });
const descriptionStyle = css({ marginBottom: spacing[400] });
const actionsStyle = css({ display: 'flex', alignItems: 'center', justifyContent: 'space-between' });

/** One hint, with what can be done about it. */
export function SignalCard({
	hasMultiSignals,
	darkMode,
	...signal
}: InsightSignal & { hasMultiSignals: boolean; darkMode?: boolean }) {
	const theme = useDarkMode(darkMode) ? 'dark' : 'light';
	const { onSignalLinkClick, onSignalPrimaryActionClick } = useSignalHooks();
	const { id, primaryActionButtonLink: link, primaryActionButtonIcon: icon, onPrimaryActionButtonClick } = signal;
	return (
		<div data-testid="insight-signal-card" data-signal-id={id} className={cx(cardStyle, cardGrounds[theme])}>
			<div className={cx(titleStyle, !hasMultiSignals && besideCloseButtonStyle)}>{signal.title}</div>
			<Body as="div" baseFontSize={13} darkMode={darkMode} className={descriptionStyle}>
				{signal.description}
			</Body>
			<div className={actionsStyle}>
				{signal.primaryActionButtonLabel && (link || onPrimaryActionButtonClick) && (
					<Button
						size="small"
						variant={signal.primaryActionButtonVariant ?? 'primaryOutline'}
						data-testid="insight-signal-primary-action"
						darkMode={darkMode}
						leftGlyph={icon && <Icon glyph={icon} />}
						{...(link && { as: 'a', href: link, target: '_blank' })}
						onClick={event => {
							// The hook is told before the signal's own handler runs, so it hears
							// of the click even if that handler throws. Where there is a link,
							// nothing here prevents the default, and the browser follows it as
							// well.
							onSignalPrimaryActionClick(id);
							onPrimaryActionButtonClick?.(event);
						}}
					>
						{signal.primaryActionButtonLabel}
					</Button>
				)}
				<Link
					href={signal.learnMoreLink}
					target="_blank"
					data-testid="insight-signal-link"
					darkMode={darkMode}
					onClick={() => onSignalLinkClick(id)}
				>
					{signal.learnMoreLabel ?? 'Learn more'}
				</Link>
			</div>
		</div>
	);
}

/**
 * The wide padding at the right leaves room for the close button, which the popover lays over this
 * row. Digits of equal width keep the next button in its place when the number changes, as from 1
 * to 2.
 */
const headerStyle = css(textScales.body1, {
	fontFamily: fontFamilies.default,
	display: 'flex',
	alignItems: 'center',
	gap: spacing[100],
	padding: `${spacing[100]}px ${spacing[600]}px ${spacing[100]}px ${spacing[200]}px`,
	borderBottom: '1px solid',
	fontVariantNumeric: 'tabular-nums',
});
const headerColors = {
	light: css({ backgroundColor: gray.light3, borderColor: gray.light2 }),
	dark: css({ backgroundColor: gray.dark3, borderColor: gray.dark2 }),
};

interface MultiSignalHeaderProps {
	/**
	 * Counts from zero, while the text counts from one: 0 is shown as "Insight 1".
	 */
	currentIndex: number;
	total: number;
	/**
	 * Receives the index to go to, not a direction.
	 */
	onIndexChange: (index: number) => void;
	darkMode?: boolean;
}

/** Goes from one of several hints to the next. */
export function MultiSignalHeader({ currentIndex, total, onIndexChange, darkMode }: MultiSignalHeaderProps) {
	const theme = useDarkMode(darkMode) ? 'dark' : 'light';
	// Takes the index that the button leads to, which also decides whether it is disabled. With
	// three hints, the first one has -1 before it and the last one has 3 after it, so the ends
	// don't wrap round.
	const renderStep = (name: 'prev' | 'next', index: number) => {
		const label = name === 'prev' ? 'Show previous insight' : 'Show next insight';
		return (
			<IconButton
				aria-label={label}
				title={label}
				data-testid={`insight-signal-show-${name}-button`}
				darkMode={darkMode}
				disabled={index < 0 || index >= total}
				onClick={event => {
					// Stepping is no click on whatever the header lies in, so handlers further up
					// don't get it.
					event.stopPropagation();
					onIndexChange(index);
				}}
			>
				<Icon glyph={name === 'prev' ? 'ChevronLeft' : 'ChevronRight'} role="presentation" />
			</IconButton>
		);
	};
	return (
		<div className={cx(headerStyle, headerColors[theme])}>
			{renderStep('prev', currentIndex - 1)}
			<span>
				Insight <b>{currentIndex + 1}</b> of <b>{total}</b>
			</span>
			{renderStep('next', currentIndex + 1)}
		</div>
	);
}
