/** A cell's text in quotes, where it would otherwise end too early or lose its first sign. */
export const escapeCSVCell = (text: string, delimiter: string): string =>
	text.includes(delimiter) || /["\r\n\ufeff]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;

export const joinCSVRow = (cells: readonly string[], delimiter: string, linebreak: string): string =>
	cells.join(delimiter) + linebreak;
