/*
 * Draws the picker for the language in which code is shown. Select provides the list, and Button
 * is slotted in as its trigger, styled to fill the switcher with no border but the one at its
 * right. Select reports a display name, which is mapped back to its option and handed to the
 * caller. The new choice comes back through the current prop, so nothing is stored here.
 */
import { cloneElement, type ReactElement } from 'react';
import { Button, buttonContentClassName } from '../button/button';
import { palette } from '../foundation/palette';
import { useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { isGlyphElement } from '../icon/create-glyph';
import { glyphs } from '../icon/glyphs';
import { Option, Select } from '../select/select';
import type { Language } from './language';

const { blue, gray, white } = palette;

export interface LanguageOption {
	/** Names the option in the list and in the `language` of the code. */
	displayName: string;
	/** What the code is highlighted as. */
	language: Language;
	image?: ReactElement<{ className?: string }>;
}

const switcherStyle = css({ minWidth: 144, height: '100%' });

const buttonStyle = css({
	width: '100%',
	height: '100%',
	marginTop: 0,
	border: 'none',
	borderRadius: 0,
	fontSize: 12,
	'&:hover, &:focus, &:active': { border: 'none', boxShadow: 'none' },
	[`.${buttonContentClassName}`]: {
		display: 'grid',
		gridTemplateColumns: '16px 1fr 16px',
		columnGap: 16,
		justifyContent: 'initial',
		padding: '0 12px',
		textAlign: 'left',
	},
});

const colors = (ground: string, border: string, hover: string, focus: string, color: string) => {
	// The shared button style clears the border on hover, focus and active, so the right line is
	// set again for those states.
	const borderRight = `1px solid ${border}`;
	// The focus-visible rule stands last, so its ground wins over the hover one when both apply.
	return css({
		color,
		backgroundColor: ground,
		borderRight,
		'&:hover, &:focus, &:active': { borderRight },
		'&:hover, &:active': { color, backgroundColor: hover },
		'&:focus-visible': { backgroundColor: focus },
	});
};
const buttonColors = {
	light: colors(white, gray.light2, gray.light2, blue.light2, 'inherit'),
	dark: colors(gray.dark2, gray.dark1, gray.dark1, blue.light1, gray.light2),
};
const glyphColors = { light: css({ color: gray.base }), dark: css({ color: gray.light1 }) };

/** Offers the languages that a text can be shown in. The caller keeps the choice. */
export function LanguageSwitcher({
	current,
	languageOptions,
	onChange,
}: {
	current: LanguageOption;
	languageOptions: LanguageOption[];
	onChange: (option: LanguageOption) => void;
}) {
	const { theme } = useDarkModeTheme();
	// Further down only a glyph gets the theme's colour, and cloneElement replaces any className
	// it already had; another kind of image goes in unchanged.
	const image = current.image ?? <glyphs.Code />;
	return (
		<Select
			aria-label="Language Picker"
			value={current.displayName}
			onChange={name => {
				// The name is both value and key of an option, so names have to differ within the
				// list: of two alike, find returns the first. A name that matches none is ignored.
				const chosen = languageOptions.find(option => option.displayName === name);
				if (chosen) onChange(chosen);
			}}
			allowDeselect={false}
			className={switcherStyle}
			__INTERNAL__menuButtonSlot__={Button}
			__INTERNAL__menuButtonSlotProps__={{
				className: cx(buttonStyle, buttonColors[theme]),
				leftGlyph: isGlyphElement(image) ? cloneElement(image, { className: glyphColors[theme] }) : image,
			}}
		>
			{languageOptions.map(({ displayName }) => (
				<Option key={displayName} value={displayName}>
					{displayName}
				</Option>
			))}
		</Select>
	);
}
LanguageSwitcher.displayName = 'LanguageSwitcher';
