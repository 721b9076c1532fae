/*
 * Renders the fields for name and colour and, if a setting allows it, the favorite checkbox. They
 * keep no state here: they show what `options` holds and report edits through `onChange`. Typing a
 * name also reports `isNameDirty`; once that comes back in `options`, a click no longer selects
 * the whole name.
 */
import { Checkbox, css, Option, Select, spacing, TextInput } from '@gannet/gannet-components/page';
import type { MouseEvent } from 'react';
import type { PersonalizationOptions } from '../personalization';
import { ColorCircle } from './color-circle';
import { useConnectionColorPalette } from './connection-colors';
import { useConnectionFormSetting } from './connection-form-settings';

/**
 * The inner `min` keeps a column from overflowing a container narrower than 200px. The last rule
 * matches only if there are three children, so it gives the checkbox a row of its own.
 */
const columnsStyle = css({
	display: 'grid',
	gridTemplateColumns: 'repeat(auto-fit, minmax(min(200px, 100%), 1fr))',
	gap: spacing[400],
	'& > :last-child:nth-child(3)': { gridColumn: '1 / -1' },
});

interface PersonalizationFormProps {
	options: PersonalizationOptions;
	/**
	 * Gets only the fields that changed; the receiver has to merge them into the options it holds.
	 */
	onChange: (changes: Partial<PersonalizationOptions>) => void;
}

/** A name that the form has made up gives way to what the user types. */
function selectOnFirstClick(event: MouseEvent<HTMLInputElement>) {
	// In a field that has the focus already, a click places the caret as usual.
	if (document.activeElement === event.currentTarget) return;
	// The default action of the press would place a caret and undo the selection. It would also
	// give the focus, hence the explicit call below.
	event.preventDefault();
	event.currentTarget.focus();
	event.currentTarget.select();
}

/** The name and the colour by which the user recognises the connection. */
export function ConnectionPersonalizationForm({ options, onChange }: PersonalizationFormProps) {
	const { connectionColorCodes, connectionColorToHex, connectionColorToName } = useConnectionColorPalette();
	const showFavoriteActions = useConnectionFormSetting('showFavoriteActions');
	return (
		<div className={columnsStyle}>
			<TextInput
				label="Name"
				required={false}
				value={options.name}
				onChange={({ target }) => onChange({ name: target.value, isNameDirty: true })}
				onMouseDown={options.isNameDirty ? undefined : selectOnFirstClick}
				data-testid="personalization-name-input"
			/>
			<Select
				label="Color"
				value={options.color ?? 'no-color'}
				onChange={color => onChange({ color })}
				allowDeselect={false}
				data-testid="personalization-color-input"
			>
				<Option value="no-color" glyph={<ColorCircle hexColor="transparent" />}>
					No Color
				</Option>
				{connectionColorCodes().map(code => (
					<Option key={code} value={code} glyph={<ColorCircle hexColor={connectionColorToHex(code) as string} />}>
						{connectionColorToName(code)}
					</Option>
				))}
			</Select>
			{showFavoriteActions && (
				<Checkbox
					label="Favorite this connection"
					description="Favoriting a connection will pin it to the top of your list of connections"
					checked={options.isFavorite}
					onChange={({ target }) => onChange({ isFavorite: target.checked })}
					data-testid="personalization-favorite-checkbox"
				/>
			)}
		</div>
	);
}
