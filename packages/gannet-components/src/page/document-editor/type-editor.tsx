import { BsonTypeCaster } from '@gannet/bson-type-checker';
import { css, cx, palette, spacing, uniqueClassName } from '@gannet/kit/page';
import { useState } from 'react';
import { useDarkMode } from '../theme/dark-mode';
import { drawnListStyles } from '../theme/drawn-list';
import { Icon } from '../wrappers/icon';
import { useEditingFocus } from './editing-focus';

const { gray } = palette;

const types: string[] = BsonTypeCaster.castableTypes(true);
const longestName = Math.max(...types.map(type => type.length));

const chevronClassName = uniqueClassName();
const wrapperStyle = css({
	position: 'relative',
	[`.${chevronClassName}`]: { display: 'none', position: 'absolute', top: 2, right: 4, pointerEvents: 'none' },
	[`&:hover .${chevronClassName}`]: { display: 'block' },
});
const selectStyle = css({
	appearance: 'none',
	width: `calc(${longestName}ch + 24px)`,
	minHeight: 0,
	margin: 0,
	padding: `0 0 0 ${spacing[100]}px`,
	border: 'none',
	background: 'transparent',
	font: 'inherit',
	color: gray.base,
	'&:enabled:hover': { color: 'inherit', cursor: 'pointer' },
	'&:disabled': { opacity: 1 },
	'&::picker-icon': { display: 'none' },
});

interface TypeEditorProps {
	/** The `uuid` of the element. */
	id: string;
	/** The name of the field. */
	name: string;
	type: string;
	disabled: boolean;
	onChange: (type: string) => void;
}

export function TypeEditor({ id, name, type, disabled, onChange }: TypeEditorProps) {
	const editor = useEditingFocus<HTMLSelectElement>(id, 'type');
	const theme = useDarkMode() ? 'dark' : 'light';
	// The types are listed once somebody comes near: thousands of rows would have lists that nobody opens.
	const [isOffered, setIsOffered] = useState(false);
	const offer = () => setIsOffered(true);
	// Nothing can be converted to some types, such as DBRef.
	const known = types.includes(type) ? types : [type, ...types];
	return (
		<div className={wrapperStyle}>
			<select
				ref={editor}
				aria-label={`Type of ${name}`}
				data-testid="ferrule-document-type-editor"
				className={cx(selectStyle, drawnListStyles[theme])}
				value={type}
				disabled={disabled}
				onPointerEnter={offer}
				onFocus={offer}
				onClick={event => event.stopPropagation()}
				onChange={event => onChange(event.target.value)}
			>
				{/* The row of the type stays when the others come: in a list that has just opened, it has the focus. */}
				{(isOffered ? known : [type]).map(name => (
					<option key={name}>{name}</option>
				))}
			</select>
			{!disabled && <Icon glyph="ChevronDown" size="xsmall" role="presentation" className={chevronClassName} />}
		</div>
	);
}
