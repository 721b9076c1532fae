/*
 * Renders the line below a field: an icon and one message, chosen by the state. Two flags derived
 * from the props steer the output, one for whether anything shows and one for whether it is an
 * error. The text size comes from the same function that sizes the label, so the two stay in step.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { type ControlSize, colorTokens } from '../tokens/tokens';
import { Body, ErrorText, useBodyFontSize } from '../typography/typography';
import { fieldTextSize } from './field-text-size';
import { FormFieldState } from './form-field-context';

/**
 * Used only for a message that is undefined; a message of null is not replaced.
 */
export const formFieldDefaultMessages = {
	error: 'This input needs your attention',
	success: 'Success',
} as const;

export interface FormFieldFeedbackProps extends ComponentPropsWithRef<'div'> {
	baseFontSize?: number;
	disabled?: boolean;
	errorMessage?: ReactNode;
	successMessage?: ReactNode;
	/** Invisible, but keeps its place. */
	hideFeedback?: boolean;
	size?: ControlSize;
	state?: FormFieldState;
}

const rowStyle = css({ display: 'flex', gap: 4 });
const shownStyle = css({ paddingTop: 4 });
const hiddenStyle = css({ opacity: 0 });
const iconBoxStyle = css({ display: 'flex', alignItems: 'center', height: 20 });
/**
 * Given to cx after the 20 pixel box, so that its height wins for the large size.
 */
const largeIconBoxStyle = css({ height: 24 });

/** The line below a field. It is always there, so that screen readers notice a message that comes later. */
export function FormFieldFeedback({
	baseFontSize,
	disabled = false,
	errorMessage = formFieldDefaultMessages.error,
	successMessage = formFieldDefaultMessages.success,
	hideFeedback = false,
	size = 'default',
	state = FormFieldState.None,
	className,
	...rest
}: FormFieldFeedbackProps) {
	const { theme } = useDarkModeTheme();
	const textSize = fieldTextSize(size, useBodyFontSize(baseFontSize));
	const hasError = state === FormFieldState.Error;
	// Disabling beats the state: a disabled field in the error state shows neither icon nor
	// message.
	const isShown = !disabled && state !== FormFieldState.None;
	const icons = colorTokens[theme].icon;
	// The rest props follow the fixed attributes, so a caller can replace aria-live or the test
	// id, while className is merged in last and wins only where it sets the same property.
	return (
		<div
			data-palid="pal-form_field-feedback"
			data-testid="pal-form_field-feedback"
			aria-live="polite"
			aria-relevant="all"
			{...rest}
			className={cx(rowStyle, isShown && shownStyle, hideFeedback && hiddenStyle, className)}
		>
			{isShown && (
				<div className={cx(iconBoxStyle, size === 'large' && largeIconBoxStyle)}>
					<Icon
						aria-hidden
						glyph={hasError ? 'Warning' : 'Checkmark'}
						title={hasError ? 'Error' : 'Valid'}
						fill={hasError ? icons.error.default : icons.success.default}
					/>
				</div>
			)}
			{isShown && hasError && (
				<ErrorText
					className={textSize}
					data-palid="pal-form_field-error_message"
					data-testid="pal-form_field-error_message"
				>
					{errorMessage}
				</ErrorText>
			)}
			{isShown && !hasError && (
				<Body
					className={textSize}
					data-palid="pal-form_field-success_message"
					data-testid="pal-form_field-success_message"
				>
					{successMessage}
				</Body>
			)}
		</div>
	);
}
FormFieldFeedback.displayName = 'FormFieldFeedback';
