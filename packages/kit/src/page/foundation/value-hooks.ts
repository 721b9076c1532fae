import isEqual from 'lodash/isEqual';
import {
	type ChangeEvent,
	type FocusEvent,
	type RefObject,
	type SyntheticEvent,
	useCallback,
	useEffect,
	useRef,
	useState,
} from 'react';
import { wrapNativeEvent } from './events';
import { makeOnceLogger } from './once-logger';

const logger = makeOnceLogger();

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** The value of an input whose owner may or may not keep it. Which of the two it is settles at the first render. */
export function useControlledValue<T extends string | undefined>(
	controlledValue: T,
	onChange?: (event: ChangeEvent<Field>) => void,
	initialValue?: T,
) {
	const [isControlled] = useState(controlledValue !== undefined);
	const [uncontrolledValue, setUncontrolledValue] = useState(initialValue);

	useEffect(() => {
		if (controlledValue === undefined && initialValue === undefined) {
			logger.error(
				'useControlledValue has neither a value nor an initial value. Give a value to control the input, or an initial value to leave it to itself.',
			);
		}
	}, [controlledValue, initialValue]);

	const handleChange = (event: ChangeEvent<Field>) => {
		onChange?.(event);
		if (!isControlled) setUncontrolledValue(event.target.value as T);
	};

	/** Writes into the element and tells the owner, as if the user had typed it. */
	const updateValue = (newValue: string, input: RefObject<Field | null>) => {
		if (!input.current) return;
		input.current.value = newValue;
		const event = new Event('change', { cancelable: true, bubbles: true });
		handleChange(wrapNativeEvent(event, input.current) as SyntheticEvent<Field> as ChangeEvent<Field>);
	};

	return {
		isControlled,
		value: isControlled ? controlledValue : uncontrolledValue,
		handleChange,
		setUncontrolledValue,
		updateValue,
	};
}

/** Leaves a field alone while the user types into it for the first time; once left, each change is checked. */
export function useBlurValidation<T extends Field>(validate?: (value: string) => void) {
	const wasBlurred = useRef(false);
	return {
		onBlur(event: FocusEvent<T>) {
			wasBlurred.current = true;
			validate?.(event.target.value);
		},
		onChange(event: ChangeEvent<T>) {
			if (wasBlurred.current) validate?.(event.target.value);
		},
	};
}

let drawnIds = 0;

/** The given id, or one that no other element of the window has. */
export function useGeneratedId({ prefix = 'pal', id }: { prefix?: string; id?: string } = {}): string {
	const number = useRef(0);
	if (id) return id;
	number.current ||= ++drawnIds;
	return `${prefix}-${number.current}`;
}

export function usePrevious<T>(value: T): T | undefined {
	const previous = useRef<T>(undefined);
	useEffect(() => {
		previous.current = value;
	});
	return previous.current;
}

/** State with a getter that sees what was set earlier in the same event, before the next render. */
export function useStateWithGetter<T>(initial: T): [state: T, set: (next: T) => void, get: () => T] {
	const [state, setState] = useState(initial);
	const mirror = useRef(initial);
	const set = useCallback((next: T) => {
		mirror.current = next;
		setState(() => next);
	}, []);
	const get = useCallback(() => mirror.current, []);
	return [state, set, get];
}

/** A reference that changes only when the value changes in depth. */
export function useDeepStable<T>(value: T): T {
	const stored = useRef(value);
	if (!isEqual(stored.current, value)) stored.current = value;
	return stored.current;
}
