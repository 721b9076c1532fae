import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

interface SizeLimits {
	minLines?: number;
	maxLines?: number;
	lineHeight: number;
}

const highest = ({ maxLines, lineHeight }: SizeLimits) => (maxLines ? maxLines * lineHeight : Number.POSITIVE_INFINITY);

// One theme for all editors: each theme adds rules to the page for good, and makes it style everything anew.
const sizeTheme = EditorView.theme({
	'.cm-scroller': {
		lineHeight: 'var(--editor-line-height)',
		height: '100%',
		maxHeight: 'var(--editor-max-height)',
		overflowY: 'auto',
	},
	// The least height leaves out the bar that scrolls sideways, which would bring another one with it.
	'.cm-content, .cm-gutter': { minHeight: 'min(var(--editor-min-height), 100%)' },
	// At the top: otherwise the line with the placeholder is a pixel higher, and the page moves when somebody types.
	'.cm-placeholder, .cm-widgetBuffer': { verticalAlign: 'top' },
});

export function sizeRules(limits: SizeLimits): Extension {
	const { minLines = 0, lineHeight } = limits;
	const maxHeight = highest(limits);
	const style = [
		`--editor-line-height: ${lineHeight}px`,
		`--editor-min-height: ${minLines * lineHeight}px`,
		`--editor-max-height: ${Number.isFinite(maxHeight) ? `${maxHeight}px` : 'none'}`,
	].join('; ');
	return [sizeTheme, EditorView.editorAttributes.of({ style })];
}

/** Room for the bar that scrolls sideways. */
const scrollBarHeight = 10;

/** How high an editor is that shows all of its text, as far as its limits let it. */
export function heightOf(editor: EditorView, { showScroll, ...limits }: SizeLimits & { showScroll: boolean }): number {
	const { contentDOM, scrollDOM, contentHeight, defaultLineHeight, documentPadding } = editor;
	const isWide = showScroll && contentDOM.scrollWidth > scrollDOM.clientWidth;
	// Lines are measured once the editor can be seen. One that takes them for lower until then might never come into sight.
	const isMeasured = Math.abs(defaultLineHeight - limits.lineHeight) < 1;
	const padding = documentPadding.top + documentPadding.bottom;
	const linesHeight = (contentHeight - padding) * (isMeasured ? 1 : limits.lineHeight / defaultLineHeight);
	return Math.min(linesHeight + padding, highest(limits)) + (isWide ? scrollBarHeight : 0);
}
