import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

interface SizeLimits {
	minLines?: number;
	maxLines?: number;
	lineHeight: number;
}

const highest = ({ maxLines, lineHeight }: SizeLimits) => (maxLines ? maxLines * lineHeight : Number.POSITIVE_INFINITY);

export function sizeRules(limits: SizeLimits): Extension {
	const maxHeight = highest(limits);
	const minHeight = limits.minLines && `${limits.minLines * limits.lineHeight}px`;
	return EditorView.theme({
		'.cm-scroller': {
			lineHeight: `${limits.lineHeight}px`,
			height: '100%',
			overflowY: 'auto',
			...(Number.isFinite(maxHeight) && { maxHeight: `${maxHeight}px` }),
		},
		...(minHeight && { '.cm-content, .cm-gutter': { minHeight } }),
	});
}

/** Room for the bar that scrolls sideways. */
const scrollBarHeight = 10;

/** How high an editor is that shows all of its text, as far as its limits let it. */
export function heightOf(editor: EditorView, { showScroll, ...limits }: SizeLimits & { showScroll: boolean }): number {
	const { contentDOM, scrollDOM, contentHeight } = editor;
	const isWide = showScroll && contentDOM.scrollWidth > scrollDOM.clientWidth;
	return Math.min(contentHeight, highest(limits)) + (isWide ? scrollBarHeight : 0);
}
