/*
 * Builds the light and the dark CodeMirror theme from one table of CSS rules, so that they differ
 * in their colours and the dark flag alone. createEditorTheme looks up the palette of a theme and
 * hands the rules to EditorView.theme, which returns an editor extension. Small helpers make the
 * repeated parts, among them the icons: a mask cuts the shape out of a plain background, so one
 * drawing can take any palette colour.
 */
import { EditorView } from '@codemirror/view';
import { fontFamilies } from '@gannet/gannet-components/page';
import { type EditorTheme, editorColors } from './colors';
import { drawings } from './drawings';

/** A shape in one colour. */
const shape = (mask: string, backgroundColor: string) => ({ content: '""', display: 'block', mask, backgroundColor });

/**
 * Both themes go through here, so a changed rule applies to light and dark alike; what is to
 * differ between them belongs in editorColors.
 */
function createEditorTheme(theme: EditorTheme) {
	const colors = editorColors[theme];
	// Tooltips stand outside .cm-scroller and don't inherit its font, so they get the same one
	// again. .cm-completionInfo then puts 12px over the 13px.
	const codeFont = { fontSize: '13px', fontFamily: fontFamilies.code };
	const floating = { boxShadow: '0 2px 8px rgba(0, 0, 0, 0.25)' };
	// 12px fit the 16px boxes around them: a lint marker has 2px of padding inside its border-box,
	// and 16 - 2 * 2 = 12, while .foldMarker centres its marker by flex. A folded marker replaces
	// the mask alone and keeps the size and colour from here.
	const marker = (mask: string, color: string) => ({
		...shape(mask, color),
		boxSizing: 'border-box',
		width: '12px',
		height: '12px',
	});
	// The margin is set on the icon element and the drawing on its :after, so the margin is the
	// gap to the label: 8px for clock and star, 2px for box and cube.
	const optionIcon = (mask: string, marginRight: string) => ({
		marginRight,
		'&:after': { ...shape(mask, colors.autocompleteColor), width: '16px', height: '16px' },
	});

	// In the selectors & is the outer element of the editor. Some rules depend on specificity: the
	// active line stays transparent until the longer &.cm-focused selector colours it, and the
	// long selection selector is needed to win over CodeMirror's own rule for a focused editor. On
	// .cm-lint-marker, content: normal takes away CodeMirror's image, which would keep the :before
	// shapes from showing.
	return EditorView.theme(
		{
			'&': { color: colors.color, backgroundColor: colors.backgroundColor, maxHeight: '100%' },
			'&.cm-focused': { outline: 'none' },
			'.cm-scroller': codeFont,
			'.cm-content': { padding: '4px 0', caretColor: colors.cursorColor },
			'.cm-content[contenteditable=false]': {
				borderRadius: '4px',
				cursor: 'not-allowed',
				color: colors.disabledColor,
				backgroundColor: colors.disabledBackgroundColor,
			},
			'.cm-placeholder': { color: colors.placeholderColor },
			'.cm-activeLine, .cm-activeLineGutter': { backgroundColor: 'transparent' },
			'&.cm-focused .cm-activeLine': { backgroundColor: colors.activeLineBackgroundColor },
			'&.cm-focused .cm-activeLineGutter': { backgroundColor: colors.gutterActiveLineBackgroundColor },

			'.cm-gutters': { color: colors.gutterColor, backgroundColor: colors.gutterBackgroundColor, border: 'none' },
			'.cm-lineNumbers': { userSelect: 'none' },
			'.cm-gutter-lint': { width: '16px' },
			'.cm-gutter-lint .cm-gutterElement': { padding: 0 },
			'.cm-lint-marker': { boxSizing: 'border-box', width: '16px', height: '16px', padding: '2px', content: 'normal' },
			'.cm-lint-marker-info:before': marker(drawings.info, colors.infoGutterIconColor),
			'.cm-lint-marker-warning:before': marker(drawings.warning, colors.warningGutterIconColor),
			'.cm-lint-marker-error:before': marker(drawings.error, colors.errorGutterIconColor),
			'.foldMarker': {
				display: 'flex',
				alignItems: 'center',
				justifyContent: 'center',
				width: '16px',
				height: '16px',
				cursor: 'pointer',
			},
			'.foldMarker:before': marker(drawings.open, colors.gutterFoldButtonColor),
			'.foldMarker.folded:before': { mask: drawings.folded },
			'.cm-foldPlaceholder': {
				display: 'inline-block',
				margin: 0,
				padding: '0 2px',
				border: 'none',
				color: colors.foldPlaceholderColor,
				backgroundColor: colors.foldPlaceholderBackgroundColor,
				boxShadow: `inset 0 0 0 1px ${colors.foldPlaceholderColor}`,
			},

			'.cm-selectionBackground, &.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground, ::selection':
				{ backgroundColor: colors.selectionBackgroundColor },
			'.cm-selectionBackground:first-child': { borderTopLeftRadius: '3px', borderTopRightRadius: '3px' },
			'.cm-selectionBackground:last-child': { borderBottomLeftRadius: '3px', borderBottomRightRadius: '3px' },
			'&.cm-focused .cm-matchingBracket': {
				backgroundColor: 'transparent',
				borderRadius: '2px',
				boxShadow: `0 0 0 1px ${colors.bracketBorderColor}`,
			},
			'.cm-cursor': { borderLeft: `2px solid ${colors.cursorColor}`, marginLeft: '-1px' },
			// Twelve seconds after the last key the cursor rests: as long as it blinks, the whole window is drawn sixty times a second.
			'&.cm-focused > .cm-scroller > .cm-cursorLayer': { animationIterationCount: 10 },

			'.cm-tooltip': {
				...codeFont,
				color: colors.autocompleteColor,
				backgroundColor: colors.autocompleteBackgroundColor,
				border: `1px solid ${colors.autocompleteBorderColor}`,
			},
			'.cm-tooltip.cm-tooltip-autocomplete': {
				...floating,
				'& > ul': { fontFamily: fontFamilies.code },
				'& > ul > li': { display: 'flex', alignItems: 'center' },
				'& > ul > li[aria-selected]': {
					color: colors.autocompleteColor,
					backgroundColor: colors.autocompleteSelectedBackgroundColor,
				},
			},
			'.cm-completionIcon': { flex: 'none', width: '16px', height: '16px', padding: 0, opacity: 1 },
			'.cm-completionIcon-query-history': optionIcon(drawings.clock, '8px'),
			'.cm-completionIcon-favorite': optionIcon(drawings.star, '8px'),
			'.cm-completionIcon-field, .cm-completionIcon-property': optionIcon(drawings.box, '2px'),
			'.cm-completionIcon-method': optionIcon(drawings.cube, '2px'),
			'.cm-completionLabel': {
				flex: '1 1 auto',
				overflow: 'hidden',
				whiteSpace: 'nowrap',
				textOverflow: 'ellipsis',
				lineHeight: '110%',
			},
			'.cm-completionIcon-field + *, .cm-completionIcon-property + *': { whiteSpace: 'pre' },
			'.cm-completionDetail': { margin: '0 1em', fontStyle: 'normal', opacity: 0.5 },
			'.cm-completionMatchedText': {
				color: colors.autocompleteMatchColor,
				fontWeight: 'bold',
				textDecoration: 'none',
			},
			'.cm-tooltip.cm-completionInfo': {
				...floating,
				maxHeight: '320px',
				overflow: 'auto',
				marginTop: 0,
				paddingTop: 0,
				paddingBottom: 0,
				fontSize: '12px',
			},
			'.completion-info a': { color: colors.infoGutterIconColor },
			'.completion-info p': { margin: '8px 8px 8px 0' },
			'.completion-info p:first-child': { marginTop: 0 },
			'.completion-info p:last-child': { marginBottom: 0 },
		},
		{ dark: theme === 'dark' },
	);
}

/**
 * EditorView.theme makes a new class name and new rules at each call, so both themes are built
 * once, as the module loads, and then shared.
 */
export const editorThemes = { light: createEditorTheme('light'), dark: createEditorTheme('dark') };
