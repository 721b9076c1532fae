import { css, palette, useDarkMode } from '@gannet/gannet-components/page';
import { useIsAIFeatureEnabled } from '@gannet/gannet-preferences-model/page';
import { useMemo } from 'react';
import type { AiPrompt } from './ai-prompt';
import { usePromptState } from './use-prompt-state';

const linkStyle = css({ pointerEvents: 'auto', cursor: 'pointer', textDecoration: 'underline' });
const linkColors = { light: css({ color: palette.blue.base }), dark: css({ color: palette.blue.light1 }) };

/** What an empty editor shows: its usual text, and for the mouse a way to the prompt, which also has a button. */
export function useAiFilterPlaceholder(text: string, prompt?: AiPrompt): string | (() => HTMLElement) {
	const theme = useDarkMode() ? 'dark' : 'light';
	const isEnabled = useIsAIFeatureEnabled();
	const { isInputVisible } = usePromptState(prompt);
	return useMemo(() => {
		if (!prompt || !isEnabled || isInputVisible) return text;
		return () => {
			const link = document.createElement('span');
			link.className = `${linkStyle} ${linkColors[theme]}`;
			link.textContent = 'generate one';
			// The press counts, not the click: before that the editor would take the focus, and its placeholder away.
			link.addEventListener('mousedown', event => {
				event.preventDefault();
				event.stopPropagation();
				void prompt.show();
			});
			const placeholder = document.createElement('span');
			placeholder.append(`${text} or `, link);
			return placeholder;
		};
	}, [text, prompt, isEnabled, isInputVisible, theme]);
}
