/*
 * Builds three loaders on one another: CancelLoader hands a button as the child to
 * SpinLoaderWithLabel, which draws SpinLoader above a text. What a layer doesn't take out of its
 * properties travels on in the rest object. So a `size` or `style` given to CancelLoader reaches
 * the turning circle, while `className` and `data-testid` stay at the outer box.
 */
import { css, cx, keyframes, palette, Subtitle, spacing } from '@gannet/kit/page';
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { useDarkMode } from '../theme/dark-mode';
import { Button } from '../wrappers/links';

const { gray, green } = palette;

interface SpinLoaderProps extends ComponentPropsWithRef<'div'> {
	/** Pixels. */
	size?: number;
	darkMode?: boolean;
}

/**
 * The border is transparent but for its top, which spinnerColors paints: that arc is what is seen
 * turning. With `border-box` the border counts as part of `size`.
 */
const spinnerStyle = css({
	display: 'inline-block',
	boxSizing: 'border-box',
	border: '2px solid transparent',
	borderRadius: '50%',
	animation: `${keyframes({ to: { transform: 'rotate(360deg)' } })} 700ms ease infinite`,
});
const spinnerColors = {
	light: css({ borderTopColor: gray.dark3 }),
	dark: css({ borderTopColor: gray.light3 }),
};

/**
 * `style` is spread after the measures and so wins over `size`: 24 with a `style.width` of 30
 * gives 30 by 24.
 */
export function SpinLoader({ size = 12, darkMode, className, style, ...rest }: SpinLoaderProps) {
	const theme = useDarkMode(darkMode) ? 'dark' : 'light';
	return (
		<div
			{...rest}
			className={cx(spinnerStyle, spinnerColors[theme], className)}
			style={{ width: size, height: size, ...style }}
		/>
	);
}

/** For what stands around a loader that most answers come before. */
export const lateLoaderStyle = css({
	animation: `${keyframes({ from: { visibility: 'hidden' } })} 0s 300ms backwards`,
});

interface SpinLoaderWithLabelProps extends SpinLoaderProps {
	progressText: string;
	children?: ReactNode;
	'data-testid'?: string;
}

const labelledStyle = css({
	display: 'flex',
	flexDirection: 'column',
	alignItems: 'center',
	gap: spacing[200],
	maxWidth: 512,
});
const labelStyle = css({ textAlign: 'center' });
const labelColors = { light: css({ color: green.dark2 }), dark: css({ color: green.light2 }) };

export function SpinLoaderWithLabel({
	progressText,
	className,
	'data-testid': testId,
	children,
	darkMode,
	...spinner
}: SpinLoaderWithLabelProps) {
	const theme = useDarkMode(darkMode) ? 'dark' : 'light';
	return (
		<div className={cx(labelledStyle, className)} data-testid={testId}>
			<SpinLoader size={24} darkMode={darkMode} {...spinner} />
			<Subtitle className={cx(labelStyle, labelColors[theme])}>{progressText}</Subtitle>
			{children}
		</div>
	);
}

interface CancelLoaderProps extends Omit<SpinLoaderWithLabelProps, 'children'> {
	cancelText?: string;
	onCancel: () => void;
}

/**
 * The test id is read from `loader` but left in it, as the outer box needs it too: `query` names
 * the button `query-button`, none at all `spin-loader-button`.
 */
export function CancelLoader({ cancelText = 'Cancel', onCancel, ...loader }: CancelLoaderProps) {
	return (
		<SpinLoaderWithLabel {...loader}>
			<Button
				variant="primaryOutline"
				onClick={onCancel}
				data-testid={`${loader['data-testid'] ?? 'spin-loader'}-button`}
			>
				{cancelText}
			</Button>
		</SpinLoaderWithLabel>
	);
}
