import { type ChangeEvent, type FocusEvent, useState } from 'react';
import { useBlurValidation } from '../foundation/value-hooks';

type TextElement = HTMLInputElement | HTMLTextAreaElement;

export interface TextValueProps<T extends TextElement> {
	/** A text makes the owner keep the value. */
	value?: string;
	onChange?: (event: ChangeEvent<T>) => void;
	onBlur?: (event: FocusEvent<T>) => void;
	/** Called with the value when the field is left, and from then on at each change. */
	handleValidation?: (value: string) => void;
}

/** The value and the handlers of a text field; without a value from the owner the field keeps its own. */
export function useTextValue<T extends TextElement>(
	{ value, onChange, onBlur, handleValidation }: TextValueProps<T>,
	initialValue: string,
) {
	const [ownValue, setOwnValue] = useState(initialValue);
	const validation = useBlurValidation<T>(handleValidation);
	const isControlled = typeof value === 'string';
	return {
		value: isControlled ? value : ownValue,
		onChange(event: ChangeEvent<T>) {
			onChange?.(event);
			if (!isControlled) setOwnValue(event.target.value);
			validation.onChange(event);
		},
		onBlur(event: FocusEvent<T>) {
			onBlur?.(event);
			validation.onBlur(event);
		},
	};
}
