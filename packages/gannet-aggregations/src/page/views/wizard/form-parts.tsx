/*
 * Supplies the controls from which the wizard forms are built, so that they share sizes, labels
 * and a way of reporting changes. None of them keeps a value: it comes from the form as a prop,
 * and a new one goes back through onChange. Special controls wrap general ones, such as CountField
 * around TextField, and the single and multiple comboboxes draw on the same commonProps. RowList
 * applies the pattern to arrays and passes on a new array for each change.
 */
import {
	Body,
	ComboboxOption,
	ComboboxWithCustomOption,
	css,
	cx,
	ListEditor,
	Option,
	Select,
	spacing,
	TextInput,
	VisuallyHidden,
} from '@gannet/gannet-components/page';
import { type ReactNode, useId } from 'react';
import { readCount } from '../../state/options';
import type { SortDirection } from '../../wizard/bodies';
import type { WizardField } from '../../wizard/fields';

const rowStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: spacing[200] });

/** A line of a form, whose words and fields read like a sentence. */
export const FormRow = ({ children }: { children: ReactNode }) => (
	<Body as="div" className={rowStyle}>
		{children}
	</Body>
);

interface RowListProps<Row> {
	rows: readonly Row[];
	createRow: () => Row;
	/**
	 * Gets a complete new array, as the given rows are not modified. For the rows [first, second],
	 * adding at index 0 gives [first, new, second], since the new row goes in at index + 1, and
	 * removing at index 0 gives [second].
	 */
	onChange: (rows: Row[]) => void;
	/**
	 * The edit function merges the given properties over the row at this index. Properties that
	 * change together belong in one call, because each call starts from the rows of the current
	 * render and a second one would overwrite the first.
	 */
	renderRow: (row: Row, edit: (changes: Partial<Row>) => void, index: number) => ReactNode;
	/**
	 * Gives a row an identity that survives adding and removing other rows. The match form passes
	 * the condition's id; the forms whose rows have no id leave this out.
	 */
	rowKey?: (row: Row) => number;
}

/** Rows of the same kind, which the user adds, fills in and removes. */
export const RowList = <Row extends object>({ rows, createRow, onChange, renderRow, rowKey }: RowListProps<Row>) => (
	<ListEditor
		items={rows}
		itemKey={rowKey}
		onAddItem={index => onChange(rows.toSpliced(index + 1, 0, createRow()))}
		onRemoveItem={index => onChange(rows.toSpliced(index, 1))}
		renderItem={(row, index) => renderRow(row, changes => onChange(rows.with(index, { ...row, ...changes })), index)}
	/>
);

/**
 * Starts at 200px and grows up to 384px. In a row without that much room left, the control wraps
 * onto the next line.
 */
const comboboxStyle = css({ flex: '1 1 200px', width: 'auto', maxWidth: 384 });
const selectStyle = css({ width: 160 });
const numberStyle = css({ width: 72 });

interface CustomComboboxProps {
	/** The name for screen readers, which is also the placeholder. */
	label: string;
	options: readonly { name: string; type?: string; isDisabled?: boolean }[];
	/** The word before a typed text that is none of the options. */
	customPrefix: string;
	disabled?: boolean;
	searchState?: 'unset' | 'loading' | 'error';
	searchLoadingMessage?: string;
	searchErrorMessage?: string;
}

/**
 * Takes out the three props that need translation and passes on the rest, such as disabled and the
 * search texts. An option's name becomes its value, so the name itself is what the forms receive
 * and store.
 */
const commonProps = ({ label, options, customPrefix, ...rest }: CustomComboboxProps) => ({
	...rest,
	className: comboboxStyle,
	size: 'small' as const,
	'aria-label': label,
	placeholder: label,
	clearable: false,
	overflow: 'scroll-x' as const,
	options: options.map(({ name, type, isDisabled }) => ({ value: name, type, isDisabled })),
	// With the prefix Field, a typed total that is not among the options reads Field: "total".
	// Such an entry gets no description, as no type is known for it.
	renderOption: (
		{ value, ...option }: { value: string; type?: string; isDisabled?: boolean },
		index: number,
		isCustom: boolean,
	) => (
		<ComboboxOption
			key={index}
			value={value}
			displayName={isCustom ? `${customPrefix}: "${value}"` : value}
			description={isCustom ? undefined : option.type}
			disabled={option.isDisabled}
		/>
	),
});

/** Takes one of the options or any other text. */
export const CustomCombobox = ({
	value,
	onChange,
	...props
}: CustomComboboxProps & { value: string; onChange: (value: string) => void }) => (
	<ComboboxWithCustomOption {...commonProps(props)} value={value || null} onChange={onChange} />
);

/**
 * The default applies when the type is undefined, so a field without a type is described as
 * Unknown in the list.
 */
const toOptions = (fields: readonly WizardField[]) => fields.map(({ name, type = 'Unknown' }) => ({ name, type }));

interface FieldProps {
	fields: readonly WizardField[];
	label?: string;
}

export const FieldCombobox = ({
	fields,
	label = 'Select a field',
	...props
}: FieldProps & { value: string; onChange: (field: string) => void }) => (
	<CustomCombobox label={label} options={toOptions(fields)} customPrefix="Field" {...props} />
);

interface FieldsComboboxProps extends FieldProps {
	value: readonly string[];
	onChange: (fields: string[]) => void;
	disabled?: boolean;
	/** A field can't be chosen together with one that it is a part of. */
	excludesRelated?: boolean;
}

/**
 * Lets the user choose several fields. The readonly value is copied into a new array for the
 * combobox, which leaves the form's own array out of its reach.
 */
export function FieldsCombobox({
	fields,
	label = 'Select fields',
	value,
	onChange,
	excludesRelated = false,
	disabled,
}: FieldsComboboxProps) {
	// With address chosen, address.city is related, and the reverse holds too. The dot in the
	// comparison keeps addressBook apart from address. Names that are already chosen never count
	// as related, so they stay enabled and can be deselected.
	const isRelated = (name: string) =>
		!value.includes(name) && value.some(other => name.startsWith(`${other}.`) || other.startsWith(`${name}.`));
	const options = toOptions(fields).map(option => ({
		...option,
		isDisabled: excludesRelated && isRelated(option.name),
	}));
	return (
		<ComboboxWithCustomOption
			{...commonProps({ label, options, customPrefix: 'Field', disabled })}
			multiselect
			value={[...value]}
			onChange={onChange}
		/>
	);
}

interface ChoiceProps<Value extends string> {
	label: string;
	/** What the user reads for each value. */
	options: Readonly<Record<Value, string>>;
	/**
	 * An empty string stands for no choice yet, as in a newly added accumulator row.
	 */
	value: Value | '';
	onChange: (value: Value) => void;
	className?: string;
}

export const Choice = <Value extends string>({ label, options, value, onChange, className }: ChoiceProps<Value>) => (
	<Select
		className={cx(selectStyle, className)}
		size="small"
		aria-label={label}
		placeholder={label}
		allowDeselect={false}
		value={value}
		onChange={chosen => {
			// An empty result is dropped, so forms never have to handle a choice being taken back.
			if (chosen) onChange(chosen as Value);
		}}
	>
		{Object.entries<string>(options).map(([value, text]) => (
			<Option key={value} value={value}>
				{text}
			</Option>
		))}
	</Select>
);

/**
 * The short keys are the SortDirection values that the forms store; the user reads the full words.
 */
export const DirectionChoice = (props: Pick<ChoiceProps<SortDirection>, 'value' | 'onChange'>) => (
	<Choice label="Select direction" options={{ Asc: 'Ascending', Desc: 'Descending' }} {...props} />
);

interface TextFieldProps {
	/** The name for screen readers, which is also the placeholder. */
	label: string;
	placeholder?: string;
	value: string;
	onChange: (value: string) => void;
	disabled?: boolean;
	/**
	 * Affects the width and the on-screen keyboard only. The value remains text, and turning it
	 * into a number is left to CountField.
	 */
	isNumeric?: boolean;
}

/** A field whose name only screen readers say. */
export function TextField({ label, placeholder = label, onChange, isNumeric = false, ...props }: TextFieldProps) {
	// Connects the hidden label with its input. Several of these fields can stand in one form, so
	// each needs an id of its own.
	const labelId = useId();
	return (
		<>
			<VisuallyHidden id={labelId}>{label}</VisuallyHidden>
			<TextInput
				{...props}
				className={isNumeric ? numberStyle : comboboxStyle}
				sizeVariant="small"
				aria-labelledby={labelId}
				placeholder={placeholder}
				inputMode={isNumeric ? 'numeric' : undefined}
				onChange={({ currentTarget }) => onChange(currentTarget.value)}
			/>
		</>
	);
}

interface CountFieldProps extends Omit<TextFieldProps, 'value' | 'onChange' | 'isNumeric'> {
	/** Null while the field is empty. */
	value: number | null;
	onChange: (value: number | null) => void;
}

/**
 * The field shows the number that readCount made of the text, not the text as typed. Null is shown
 * as empty but 0 as "0", so a form that wants 0 to look empty has to pass null, as
 * GroupWithSubsetForm does.
 */
export const CountField = ({ value, onChange, ...props }: CountFieldProps) => (
	<TextField {...props} isNumeric value={String(value ?? '')} onChange={text => onChange(readCount(text))} />
);
