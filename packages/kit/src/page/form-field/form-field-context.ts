/*
 * Hands what a field knows about itself down to the box around its input through a React context,
 * and gives the three states both as values and as a type.
 */
import { createContext, useContext } from 'react';
import type { ControlSize } from '../tokens/tokens';

export const FormFieldState = { None: 'none', Error: 'error', Valid: 'valid' } as const;
export type FormFieldState = (typeof FormFieldState)[keyof typeof FormFieldState];

/** Identity and accessibility of the input, which the wrapper puts on it. */
interface FormFieldInputProps {
	id: string;
	'aria-labelledby'?: string;
	'aria-describedby': string;
	'aria-label'?: string;
	'aria-disabled': boolean;
	'aria-invalid': boolean | 'true' | 'false' | 'grammar' | 'spelling';
	readOnly: boolean;
}

interface FormFieldContextValue {
	disabled: boolean;
	size: ControlSize;
	state: FormFieldState;
	optional?: boolean;
	/**
	 * Left out of the default value, so an input outside a provider keeps its own attributes.
	 */
	inputProps?: FormFieldInputProps;
}

export const FormFieldContext = createContext<FormFieldContextValue>({
	disabled: false,
	size: 'default',
	state: FormFieldState.None,
});

export const useFormFieldContext = () => useContext(FormFieldContext);
