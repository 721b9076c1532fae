export function escapeCSVCell(text: string, delimiter: string, escapeLinebreaks = false): string {
	let cell = text.replaceAll('"', '""');
	if (escapeLinebreaks) cell = cell.replaceAll('\r', '\\r').replaceAll('\n', '\\n');
	return cell.includes(delimiter) || cell.includes('"') ? `"${cell}"` : cell;
}

export const joinCSVRow = (cells: readonly string[], delimiter: string, linebreak: string): string =>
	cells.join(delimiter) + linebreak;
