/** A mask in the shape of a drawing on a grid of 16 × 16; what it covers is filled with the background's colour. */
function mask(shapes: string, size = '100% 100%') {
	// Without the encoding, the `#` of a colour would begin the URL's fragment and cut the drawing
	// off.
	const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16">${shapes}</svg>`;
	return `url("data:image/svg+xml,${encodeURIComponent(drawing)}") center / ${size} no-repeat`;
}

/**
 * The colour itself is never seen: a mask takes only the opacity from the drawing.
 */
const outline = (path: string) =>
	`<path d="${path}" fill="none" stroke="#000" stroke-width="1.4" stroke-linejoin="round" stroke-linecap="round"/>`;
/**
 * With `evenodd`, a shape inside another one becomes a hole, such as the letter in the disc of
 * `info`.
 */
const solid = (path: string) => `<path d="${path}" fill-rule="evenodd"/>`;

/**
 * A circle of radius 7 around (8, 8), closed so that further shapes can follow in the same path.
 */
const disc = 'M8 1a7 7 0 1 0 0 14A7 7 0 0 0 8 1z';

export const drawings = {
	clock: mask(outline('M8 1.5a6.5 6.5 0 1 0 0 13a6.5 6.5 0 0 0 0-13z M8 4.5V8l2.5 1.5')),
	star: mask(solid('M8 1l2.1 4.6 4.9.6-3.6 3.4.9 4.9L8 12.1l-4.3 2.4.9-4.9L1 6.2l4.9-.6z')),
	box: mask(outline('M1 3h14v10H1z M1 6.5h14'), '13px 13px'),
	cube: mask(outline('M8 1l6 3.2v7.6L8 15l-6-3.2V4.2z M2 4.2l6 3.3l6-3.3 M8 7.5V15'), '13px 13px'),
	open: mask(outline('M3 6l5 5 5-5')),
	folded: mask(outline('M6 3l5 5-5 5')),
	info: mask(solid(`${disc}M7 7h2v5H7zM7 4h2v2H7z`)),
	warning: mask(solid('M8 1.5L15.5 14.5H.5zM7.2 6v4.5h1.6V6zM7.2 11.5v1.5h1.6v-1.5z')),
	error: mask(
		solid(`${disc}M5.6 4.5L8 6.9l2.4-2.4 1.1 1.1L9.1 8l2.4 2.4-1.1 1.1L8 9.1l-2.4 2.4-1.1-1.1L6.9 8 4.5 5.6z`),
	),
};
