import { palette, useDarkMode } from '@gannet/gannet-components/page';

const { gray } = palette;

type Shades = readonly [normal: string, active: string];
type Color = { name: string; dark: Shades; light: Shades };

/** Codes are what is saved with a connection. */
const colors = new Map<string, Color>([
	['color1', { name: 'Green', dark: ['#113B29', '#174933'], light: ['#D6F1DF', '#C4E8D1'] }],
	['color2', { name: 'Teal', dark: ['#023B37', '#084843'], light: ['#CCF3EA', '#B8EAE0'] }],
	['color3', { name: 'Blue', dark: ['#003362', '#004074'], light: ['#D5EFFF', '#C2E5FF'] }],
	['color4', { name: 'Iris', dark: ['#262A65', '#303374'], light: ['#E6E7FF', '#DADCFF'] }],
	['color5', { name: 'Purple', dark: ['#3D224E', '#48295C'], light: ['#F2E2FC', '#EAD5F9'] }],
	['color6', { name: 'Red', dark: ['#500F1C', '#611623'], light: ['#FFDBDC', '#FFCDCE'] }],
	['color7', { name: 'Pink', dark: ['#4B143D', '#591C47'], light: ['#FBDCEF', '#F6CEE7'] }],
	['color8', { name: 'Orange', dark: ['#462100', '#562800'], light: ['#FFDFB5', '#FFD19A'] }],
	['color9', { name: 'Yellow', dark: ['#362B00', '#433500'], light: ['#FFF394', '#FFE770'] }],
	['color10', { name: 'Gray', dark: [gray.light2, gray.light2], light: [gray.light1, gray.light2] }],
]);

/** Stands for the surrounding colours. Nobody can choose it. */
export const defaultConnectionColorCode = 'color10';

const choices = [...colors.keys()].filter(code => code !== defaultConnectionColorCode);

/** All lookups give nothing for what is no code, such as "no-color". */
const createPalette = (theme: 'dark' | 'light') => ({
	connectionColorToHex: (code = ''): string | undefined => colors.get(code)?.[theme][0],
	connectionColorToHexActive: (code = ''): string | undefined => colors.get(code)?.[theme][1],
	connectionColorToName: (code = ''): string | undefined => colors.get(code)?.name,
	/** Those that a user can choose. */
	connectionColorCodes: () => choices,
});
const palettes = { dark: createPalette('dark'), light: createPalette('light') };

/** The colours of connections in the window's theme. */
export const useConnectionColorPalette = () => palettes[useDarkMode() ? 'dark' : 'light'];
