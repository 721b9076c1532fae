/*
 * Maps Lezer's syntax tags to palette colours, once for light and once for dark, both for editors
 * and for code that createHighlighter colours without an editor.
 */
import { HighlightStyle } from '@codemirror/language';
import { codePalette } from '@gannet/gannet-components/page';
import { tags } from '@lezer/highlight';
import type { EditorTheme } from './colors';

const createHighlightStyle = (theme: EditorTheme) => {
	const colors = codePalette[theme];
	// The most specific tag wins: a variable name tagged as a function gets colors[9], while a
	// plain one gets colors[3]. Through themeType a style takes effect just in editors whose theme
	// has the matching dark flag, so it has to agree with the flag set in createEditorTheme.
	return HighlightStyle.define(
		[
			{
				tag: [
					tags.null,
					tags.controlKeyword,
					tags.operatorKeyword,
					tags.definitionKeyword,
					tags.moduleKeyword,
					tags.keyword,
					tags.modifier,
				],
				color: colors[10],
			},
			{ tag: [tags.number, tags.bool, tags.function(tags.variableName), tags.regexp], color: colors[9] },
			{ tag: [tags.string, tags.special(tags.string)], color: colors[7], fontWeight: '600' },
			{ tag: tags.meta, color: colors[6] },
			{ tag: [tags.propertyName, tags.atom, tags.self], color: colors[5] },
			{
				tag: [
					tags.separator,
					tags.bracket,
					tags.squareBracket,
					tags.brace,
					tags.paren,
					tags.punctuation,
					tags.variableName,
					tags.definition(tags.variableName),
					tags.operator,
					tags.derefOperator,
					tags.arithmeticOperator,
					tags.logicOperator,
					tags.bitwiseOperator,
					tags.compareOperator,
					tags.updateOperator,
					tags.definitionOperator,
					tags.typeOperator,
					tags.controlOperator,
				],
				color: colors[3],
			},
			{ tag: [tags.lineComment, tags.blockComment], color: colors[2], fontStyle: 'italic' },
		],
		{ themeType: theme },
	);
};

export const highlightStyles = { light: createHighlightStyle('light'), dark: createHighlightStyle('dark') };
