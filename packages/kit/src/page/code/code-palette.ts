import { palette } from '../foundation/palette';

const { black, gray, white } = palette;

/** The colours of code, also those of values and of the editor. Each key has one role, told below. */
export const codePalette = {
	light: {
		/** Ground of the code. */
		0: gray.light3,
		/** Borders and bars. */
		1: gray.light2,
		/** Comments. */
		2: gray.dark2,
		/** Text. */
		3: black,
		4: white,
		/** Variables, attributes, built-ins, types. */
		5: '#D83713',
		/** Strings of preprocessors. */
		6: '#956d00',
		/** Strings. */
		7: '#12824D',
		/** Names and quotes. */
		8: '#007ab8',
		/** Numbers, literals, regular expressions, names of functions. */
		9: '#016ee9',
		/** Keywords. */
		10: '#CC3887',
	},
	dark: {
		0: black,
		1: gray.dark2,
		2: gray.light1,
		3: gray.light3,
		4: gray.dark2,
		5: '#FF6F44',
		6: '#EDB210',
		7: '#35DE7B',
		8: '#a5e3ff',
		9: '#2dc4ff',
		10: '#FF7DC3',
	},
} as const;
