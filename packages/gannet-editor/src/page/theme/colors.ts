/*
 * Names the editor's colours by the part they paint, in one set for each theme, and turns the dark
 * mode flag into the key of the right set. Both sets have the same names, so
 * `editorColors[themeOf(darkMode)]` gives any of them without another check of the theme. Text and
 * background come from `codePalette`, and the gutter repeats them so that it blends in with the
 * text.
 */
import { codePalette, palette, transparentize } from '@gannet/gannet-components/page';

const { black, blue, gray, green, red, white, yellow } = palette;

export type EditorTheme = 'light' | 'dark';

export const themeOf = (darkMode: boolean): EditorTheme => (darkMode ? 'dark' : 'light');

/**
 * A name added to one set has to be added to the other, or reading it by an `EditorTheme` no
 * longer compiles. The active line has the same half transparent shade in the gutter and in the
 * text, so it looks like one band and what lies beneath shows through.
 */
export const editorColors = {
	light: {
		color: codePalette.light[3],
		backgroundColor: codePalette.light[0],
		disabledColor: codePalette.light[2],
		disabledBackgroundColor: codePalette.light[1],
		gutterColor: codePalette.light[3],
		gutterBackgroundColor: codePalette.light[0],
		gutterActiveLineBackgroundColor: transparentize(0.5, gray.light2),
		gutterFoldButtonColor: black,
		placeholderColor: gray.dark1,
		cursorColor: gray.base,
		activeLineBackgroundColor: transparentize(0.5, gray.light2),
		selectionBackgroundColor: blue.light2,
		bracketBorderColor: gray.light1,
		infoGutterIconColor: blue.base,
		warningGutterIconColor: yellow.base,
		errorGutterIconColor: red.base,
		foldPlaceholderColor: gray.base,
		foldPlaceholderBackgroundColor: gray.light3,
		autocompleteColor: black,
		autocompleteBackgroundColor: gray.light3,
		autocompleteBorderColor: gray.light2,
		autocompleteMatchColor: green.dark1,
		autocompleteSelectedBackgroundColor: gray.light2,
	},
	dark: {
		color: codePalette.dark[3],
		backgroundColor: codePalette.dark[0],
		disabledColor: codePalette.dark[3],
		disabledBackgroundColor: gray.dark3,
		gutterColor: codePalette.dark[3],
		gutterBackgroundColor: codePalette.dark[0],
		gutterActiveLineBackgroundColor: transparentize(0.5, gray.dark2),
		gutterFoldButtonColor: white,
		placeholderColor: gray.light1,
		cursorColor: green.base,
		activeLineBackgroundColor: transparentize(0.5, gray.dark2),
		selectionBackgroundColor: gray.dark2,
		bracketBorderColor: gray.light1,
		infoGutterIconColor: blue.light1,
		warningGutterIconColor: yellow.light2,
		errorGutterIconColor: red.light1,
		foldPlaceholderColor: gray.base,
		foldPlaceholderBackgroundColor: gray.dark3,
		autocompleteColor: gray.light1,
		autocompleteBackgroundColor: gray.dark4,
		autocompleteBorderColor: gray.dark1,
		autocompleteMatchColor: gray.light3,
		autocompleteSelectedBackgroundColor: gray.dark2,
	},
} as const;
