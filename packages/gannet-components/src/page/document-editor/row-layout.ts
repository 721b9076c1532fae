import { fontFamilies } from '@gannet/kit/page';

export const lineHeight = 16;
/** With the distance to the row above it. */
export const rowHeight = lineHeight + 1;

export const codeText = { fontFamily: fontFamilies.code, fontSize: 12, lineHeight: `${lineHeight}px` };

export const actionColumnWidth = 12;
export const gutterMargin = 4;
const levelWidth = 16;
export const caretWidth = 16;
/** What a row has beside its indentation, however deep it is: then the document is wider than its place. */
export const minFieldWidth = 200;

/** What stands between the gutter and the caret of a row. */
export const elementIndentWidth = (editable: boolean, level: number, extraGutterWidth: number) =>
	(editable ? gutterMargin : 0) + extraGutterWidth + levelWidth * level;

/** Puts the buttons below some rows in line with their carets, or with those one level deeper. */
export const toggleIndentWidth = (
	editable: boolean,
	level: number,
	alignWithNestedExpandIcon: boolean,
	extraGutterWidth: number,
) =>
	elementIndentWidth(editable, level, extraGutterWidth) +
	(editable ? actionColumnWidth + lineHeight + gutterMargin : 0) +
	(alignWithNestedExpandIcon ? caretWidth : 0);
