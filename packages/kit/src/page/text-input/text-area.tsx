/*
 * Puts a textarea into the shared form field frame. The frame gets label, messages, state and id,
 * the text and its handlers come from the hook shared with the one-line input, and whatever else
 * is given lands on the textarea, the ref included.
 */
import type { ComponentPropsWithRef } from 'react';
import { FormField } from '../form-field/form-field';
import { FormFieldInputWrapper } from '../form-field/form-field-input-wrapper';
import { useDarkModeTheme } from '../foundation/provider';
import { css } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import { useBodyFontSize } from '../typography/typography';
import type { FieldFrameProps } from './text-input';
import { type TextValueProps, useTextValue } from './use-text-value';

export interface TextAreaProps
	extends FieldFrameProps,
		TextValueProps<HTMLTextAreaElement>,
		Omit<ComponentPropsWithRef<'textarea'>, keyof FieldFrameProps | keyof TextValueProps<HTMLTextAreaElement>> {
	/**
	 * Read at the first draw only, and not shown while the owner passes a value.
	 */
	defaultValue?: string;
}

const box = css({ height: 'auto', display: 'flex', padding: 0 });
// The selector outweighs the box's rules for inputs, which take their padding away.
const text = css({
	'textarea&&': { width: '100%', minHeight: 64, resize: 'none', padding: '8px 12px', borderRadius: 5 },
});

/** A labelled field for several lines of text. The ref holds the textarea. */
export function TextArea({
	label,
	description,
	disabled = false,
	state,
	errorMessage,
	successMessage,
	id,
	value,
	defaultValue = '',
	onChange,
	onBlur,
	handleValidation,
	className,
	darkMode,
	baseFontSize,
	'data-palid': palId = 'pal-text_area',
	'aria-label': ariaLabel,
	'aria-labelledby': ariaLabelledBy,
	'aria-invalid': ariaInvalid,
	...rest
}: TextAreaProps) {
	// An aria-label alone does not satisfy this check.
	if (!label && !ariaLabelledBy) {
		console.error('For screen-reader accessibility, label or aria-labelledby must be provided to TextArea.');
	}
	// A string as value, even an empty one, makes the owner keep the text; otherwise typing
	// changes the state kept by the hook.
	const field = useTextValue({ value, onChange, onBlur, handleValidation }, defaultValue);
	// The hook's value and handlers follow the rest, so they win over it. The given class goes to
	// the frame, not to the textarea.
	return (
		<FormField
			data-palid={palId}
			label={label}
			description={description}
			disabled={disabled}
			state={state}
			errorMessage={errorMessage}
			successMessage={successMessage}
			id={useGeneratedId({ prefix: 'textarea', id })}
			readOnly={rest.readOnly}
			className={className}
			darkMode={useDarkModeTheme(darkMode).darkMode}
			baseFontSize={useBodyFontSize(baseFontSize)}
			aria-label={ariaLabel}
			aria-labelledby={ariaLabelledBy}
			aria-invalid={ariaInvalid}
		>
			<FormFieldInputWrapper className={box}>
				<textarea {...rest} {...field} className={text} />
			</FormFieldInputWrapper>
		</FormField>
	);
}
TextArea.displayName = 'TextArea';
