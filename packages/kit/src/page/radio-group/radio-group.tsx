import {
	type ChangeEventHandler,
	Children,
	type ComponentPropsWithRef,
	cloneElement,
	type ReactElement,
	type ReactNode,
	useState,
} from 'react';
import { isElementOfComponent } from '../foundation/elements';
import { useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import type { RadioProps, RadioSize } from './radio';

export interface RadioGroupProps extends Omit<ComponentPropsWithRef<'div'>, 'onChange'> {
	/** `Radio` elements, and whatever stands between them. */
	children?: ReactNode;
	/** Without it, and without `checked` on the buttons, the group keeps its own value. */
	value?: string;
	onChange?: ChangeEventHandler<HTMLInputElement>;
	name?: string;
	size?: RadioSize;
	bold?: boolean;
	darkMode?: boolean;
}

const groupStyle = css({ display: 'flex', flexDirection: 'column', gap: 8 });

const isRadio = (child: ReactNode): child is ReactElement<RadioProps> => isElementOfComponent(child, 'Radio');

/** Joins `Radio` buttons into one choice and gives all of them the same look. */
export function RadioGroup({
	children,
	value,
	onChange,
	name: ownName,
	size = 'default',
	bold = true,
	darkMode: ownDarkMode,
	className,
	...rest
}: RadioGroupProps) {
	const { darkMode } = useDarkModeTheme(ownDarkMode);
	const name = useGeneratedId({ prefix: 'radio-group', id: ownName });
	const radios = Children.toArray(children).filter(isRadio);
	const [kept, setKept] = useState(() => radios.findLast(({ props }) => props.default)?.props.value ?? '');
	const isControlled = value !== undefined || radios.some(({ props }) => props.checked !== undefined);

	const change: ChangeEventHandler<HTMLInputElement> = event => {
		onChange?.(event);
		if (!isControlled) setKept(event.target.value);
	};
	return (
		// biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend of its own
		<div role="group" aria-label={name} className={cx(groupStyle, className)} {...rest}>
			{Children.map(children, (child, index) => {
				if (!isRadio(child)) return child;
				const { id = `${name}-${index}`, value: ownValue = '', checked } = child.props;
				const isChosen = ownValue === (isControlled ? value : kept) || (isControlled && checked === true);
				return cloneElement(child, { id, name, size, bold, darkMode, checked: isChosen, onChange: change });
			})}
		</div>
	);
}
RadioGroup.displayName = 'RadioGroup';
