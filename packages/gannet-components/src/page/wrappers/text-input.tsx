/*
 * Shows the kit's text field in one of two ways: run by the caller's value, or keeping its own
 * text when defaultValue is given.
 */
import { TextInput as KitTextInput, type TextInputProps as KitTextInputProps } from '@gannet/kit/page';
import { useState } from 'react';

export interface TextInputProps extends Omit<KitTextInputProps, 'defaultValue'> {
	/** Makes the field keep its text itself, starting with this one. */
	defaultValue?: string | number | null;
}

export function TextInput({ defaultValue, ...props }: TextInputProps) {
	// Null starts empty, 20 starts as "20". Later changes of defaultValue don't reach the text.
	const [ownText, setOwnText] = useState(String(defaultValue ?? ''));
	if (defaultValue === undefined) return <KitTextInput {...props} />;
	return (
		<KitTextInput
			{...props}
			value={ownText}
			onChange={event => {
				setOwnText(event.currentTarget.value);
				props.onChange?.(event);
			}}
		/>
	);
}
TextInput.displayName = 'TextInput';
