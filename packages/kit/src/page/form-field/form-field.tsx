/*
 * Frames a single-line input with a label and description above and a feedback line below. It
 * generates the ids, works out which texts name and describe the input, and shares the result
 * through context, from which the input wrapper puts it on the native element. The same size,
 * state and disabled values go to the feedback directly, so the box and the message agree.
 */
import type { AriaAttributes, ComponentPropsWithRef, ReactNode } from 'react';
import { PalisadeProvider } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import type { ControlSize } from '../tokens/tokens';
import { Description, Label, useBodyFontSize } from '../typography/typography';
import { fieldTextSize } from './field-text-size';
import { FormFieldContext, FormFieldState } from './form-field-context';
import { FormFieldFeedback } from './form-field-feedback';

export interface FormFieldProps extends Omit<ComponentPropsWithRef<'div'>, 'aria-invalid'> {
	label?: ReactNode;
	description?: ReactNode;
	baseFontSize?: number;
	state?: FormFieldState;
	size?: ControlSize;
	disabled?: boolean;
	errorMessage?: ReactNode;
	successMessage?: ReactNode;
	darkMode?: boolean;
	/** Says so inside the input, as long as there is nothing else to say. */
	optional?: boolean;
	/** The input's, like the accessibility attributes. */
	id?: string;
	'aria-invalid'?: AriaAttributes['aria-invalid'];
	readOnly?: boolean;
}

const textsStyle = css({ display: 'flex', flexDirection: 'column' });
const filledTextsStyle = css({ marginBottom: 4 });

/** The frame of a single-line input: label and description above, feedback below, and how all of them refer to it. */
export function FormField({
	label,
	description,
	children,
	baseFontSize,
	state = FormFieldState.None,
	size = 'default',
	disabled = false,
	errorMessage,
	successMessage,
	className,
	darkMode,
	optional,
	id: ownId,
	'aria-labelledby': ariaLabelledBy,
	'aria-label': ariaLabel,
	'aria-invalid': ariaInvalid = state === FormFieldState.Error,
	readOnly = false,
	...rest
}: FormFieldProps) {
	const labelId = useGeneratedId({ prefix: 'pal-form_field-label' });
	const descriptionId = useGeneratedId({ prefix: 'pal-form_field-description' });
	const feedbackId = useGeneratedId({ prefix: 'pal-form_field-feedback' });
	// An id given by the caller is used in place of a generated one; the label's htmlFor and the
	// input must share it.
	const id = useGeneratedId({ prefix: 'pal-form_field-input', id: ownId });
	const textSize = fieldTextSize(size, useBodyFontSize(baseFontSize));

	// The description is read before the feedback. With both a description and the valid state
	// there are two ids; in the none state the empty feedback line is left out, and without a
	// description nothing remains.
	const describedBy = [description && descriptionId, state !== FormFieldState.None && feedbackId];
	// The name has one source: the label first, then aria-labelledby, then aria-label. A disabled
	// field sets aria-disabled and readOnly instead of the native attribute, so the input can
	// still be focused and read. Unless given, aria-invalid follows the error state.
	const inputProps = {
		id,
		'aria-labelledby': label ? labelId : ariaLabelledBy,
		'aria-label': label || ariaLabelledBy ? undefined : ariaLabel,
		'aria-describedby': describedBy.filter(Boolean).join(' '),
		'aria-disabled': disabled,
		'aria-invalid': ariaInvalid,
		readOnly: readOnly || disabled,
	};

	// The remaining props and className go to the outer div, while id and the naming attributes
	// were taken out above because they belong to the input.
	return (
		<PalisadeProvider darkMode={darkMode}>
			<FormFieldContext value={{ disabled, size, state, optional, inputProps }}>
				<div {...rest} className={cx(textSize, className)}>
					<div className={cx(textsStyle, Boolean(label || description) && filledTextsStyle)}>
						{label && (
							<Label
								htmlFor={id}
								id={labelId}
								disabled={disabled}
								className={textSize}
								data-testid="pal-form_field-label"
							>
								{label}
							</Label>
						)}
						{description && (
							<Description
								id={descriptionId}
								disabled={disabled}
								className={textSize}
								data-testid="pal-form_field-description"
							>
								{description}
							</Description>
						)}
					</div>
					{children}
					<FormFieldFeedback
						id={feedbackId}
						baseFontSize={baseFontSize}
						disabled={disabled}
						size={size}
						state={state}
						errorMessage={errorMessage}
						successMessage={successMessage}
					/>
				</div>
			</FormFieldContext>
		</PalisadeProvider>
	);
}
FormField.displayName = 'FormField';
