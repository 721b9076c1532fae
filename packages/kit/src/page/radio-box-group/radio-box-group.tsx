/*
 * Lays boxes in a row and hands them their common state through `RadioBoxGroupContext`. A box that
 * changes calls the context's `onChange`, which tells the owner and, when the owner gives no
 * `value`, keeps the new choice for the next rendering.
 */
import { type ChangeEventHandler, type ComponentPropsWithRef, useState } from 'react';
import { useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import { RadioBoxGroupContext, RadioBoxSize } from './radio-box';

export interface RadioBoxGroupProps extends Omit<ComponentPropsWithRef<'div'>, 'onChange'> {
	/** Without it the group keeps its own value. */
	value?: string;
	onChange?: ChangeEventHandler<HTMLInputElement>;
	/**
	 * Joins the radio inputs and is the group's accessible name as well; a generated name isn't
	 * used as a label.
	 */
	name?: string;
	size?: RadioBoxSize;
	darkMode?: boolean;
}

const rowStyle = css({ display: 'flex' });

/** Joins boxes into one choice. */
export function RadioBoxGroup({
	value,
	onChange,
	name: ownName,
	size = RadioBoxSize.Default,
	darkMode: ownDarkMode,
	className,
	children,
	...rest
}: RadioBoxGroupProps) {
	const { darkMode } = useDarkModeTheme(ownDarkMode);
	const name = useGeneratedId({ prefix: 'radio-box-group', id: ownName });
	// Undefined until the first change, which is what lets the boxes' `default` count.
	const [kept, setKept] = useState<string>();
	const change: ChangeEventHandler<HTMLInputElement> = event => {
		// Change handlers further up, such as a form's, don't get the event.
		event.stopPropagation();
		onChange?.(event);
		if (!value) setKept(event.target.value);
	};
	return (
		<RadioBoxGroupContext value={{ value: value ?? kept, name, size, darkMode, onChange: change }}>
			{/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend of its own */}
			<div role="group" aria-label={ownName} className={cx(rowStyle, className)} {...rest}>
				{children}
			</div>
		</RadioBoxGroupContext>
	);
}
RadioBoxGroup.displayName = 'RadioBoxGroup';
