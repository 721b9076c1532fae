/*
 * Draws one input inside the shared form field frame and reports missing names and types that have
 * a better component on the console. The props are split: the frame gets label, messages, state
 * and size, the hook for text values gets value and handlers, and the rest goes to the input. A
 * click on the box around the input is passed on as focus.
 */
import type { ComponentPropsWithRef } from 'react';
import { FormField, type FormFieldProps } from '../form-field/form-field';
import { FormFieldInputWrapper } from '../form-field/form-field-input-wrapper';
import { makeOnceLogger } from '../foundation/once-logger';
import { useDarkModeTheme } from '../foundation/provider';
import { useOwnOrForwardedRef } from '../foundation/ref-hooks';
import { css } from '../foundation/style-instance';
import { useBodyFontSize } from '../typography/typography';
import { type TextValueProps, useTextValue } from './use-text-value';

/** What text fields hand on to the frame around them. */
export type FieldFrameProps = Pick<
	FormFieldProps,
	| 'label'
	| 'description'
	| 'state'
	| 'errorMessage'
	| 'successMessage'
	| 'disabled'
	| 'darkMode'
	| 'baseFontSize'
	| 'aria-label'
	| 'aria-labelledby'
	| 'aria-invalid'
> & { 'data-palid'?: string };

export interface TextInputProps
	extends FieldFrameProps,
		TextValueProps<HTMLInputElement>,
		Omit<ComponentPropsWithRef<'input'>, keyof FieldFrameProps | keyof TextValueProps<HTMLInputElement>> {
	/** An input is required unless it is optional. */
	optional?: boolean;
	/**
	 * Named apart from the input's own size attribute, which still reaches the element with the
	 * rest.
	 */
	sizeVariant?: FormFieldProps['size'];
}

const fullWidth = css({ width: '100%' });

/**
 * Made once for the module, so all inputs share one logger for each type.
 */
const betterInputs = new Map([
	['search', { name: 'SearchInput', logger: makeOnceLogger() }],
	['password', { name: 'PasswordInput', logger: makeOnceLogger() }],
	['number', { name: 'NumberInput', logger: makeOnceLogger() }],
]);

function reportMisuse({ type = 'text', label, ...props }: TextInputProps): void {
	// Types without an entry, such as text or email, give undefined and no warning.
	const better = betterInputs.get(type);
	better?.logger.warn(`We recommend using the Palisade ${better.name} for \`type="${type}"\` inputs.`);
	// For a search a visible label does not count; only aria-label does.
	if (type === 'search' && !props['aria-label']) {
		console.error('For screen-reader accessibility, aria-label must be provided to TextInput.');
	}
	if (type !== 'search' && !label && !props['aria-labelledby']) {
		console.error('For screen-reader accessibility, label or aria-labelledby must be provided to TextInput.');
	}
}

/** A labelled field for one line of text. The ref holds the input. */
export function TextInput(props: TextInputProps) {
	reportMisuse(props);
	// required follows optional unless it is given itself: with neither it is true, with optional
	// alone it is false.
	const {
		label,
		description,
		optional = false,
		required = !optional,
		disabled = false,
		state,
		errorMessage,
		successMessage,
		type = 'text',
		id,
		readOnly,
		value,
		onChange,
		onBlur,
		handleValidation,
		className,
		darkMode,
		sizeVariant,
		baseFontSize,
		'data-palid': palId = 'pal-text_input',
		'aria-label': ariaLabel,
		'aria-labelledby': ariaLabelledBy,
		'aria-invalid': ariaInvalid,
		ref,
		...rest
	} = props;
	// The click on the box needs the element even when no ref was given.
	const input = useOwnOrForwardedRef(ref);
	const field = useTextValue({ value, onChange, onBlur, handleValidation }, '');
	// autoComplete stands before the rest, so a caller can change it; value, handlers, ref, type
	// and required stand after it and win.
	return (
		<FormField
			data-palid={palId}
			label={label}
			description={description}
			optional={optional}
			disabled={disabled}
			state={state}
			errorMessage={errorMessage}
			successMessage={successMessage}
			id={id}
			readOnly={readOnly}
			className={className}
			darkMode={useDarkModeTheme(darkMode).darkMode}
			size={sizeVariant}
			baseFontSize={useBodyFontSize(baseFontSize)}
			aria-label={ariaLabel}
			aria-labelledby={ariaLabelledBy}
			aria-invalid={ariaInvalid}
		>
			<FormFieldInputWrapper onClick={() => !disabled && input.current?.focus()}>
				<input
					autoComplete={disabled ? 'off' : 'on'}
					{...rest}
					{...field}
					ref={input}
					type={type}
					// A field for numbers gives up the focus: with it, the number would count up and down while the
					// user scrolls the form.
					onWheel={event => type === 'number' && event.currentTarget.blur()}
					required={required}
					className={fullWidth}
				/>
			</FormFieldInputWrapper>
		</FormField>
	);
}
TextInput.displayName = 'TextInput';
