import { useStoreState } from '@gannet/gannet-app-registry/page';
import { Button, Icon, usePrevious } from '@gannet/gannet-components/page';
import { useIsAIFeatureEnabled } from '@gannet/gannet-preferences-model/page';
import { useEffect, useRef } from 'react';
import type { AiPrompt } from './ai-prompt';

/** Opens the prompt. Gets the focus back when the prompt is closed. */
export function AiEntryButton({ prompt, type }: { prompt: AiPrompt; type: 'query' | 'aggregation' }) {
	const isEnabled = useIsAIFeatureEnabled();
	const { isInputVisible } = useStoreState(prompt);
	const wasInputVisible = usePrevious(isInputVisible);
	const button = useRef<HTMLButtonElement>(null);
	useEffect(() => {
		if (wasInputVisible && !isInputVisible && document.activeElement === document.body) button.current?.focus();
	}, [wasInputVisible, isInputVisible]);
	if (!isEnabled || isInputVisible) return null;
	return (
		<Button
			ref={button}
			size="small"
			variant="primaryOutline"
			leftGlyph={<Icon glyph="Sparkle" />}
			onClick={() => void prompt.show()}
			data-testid={`ai-experience-${type}-entry-button`}
		>
			Generate {type}
		</Button>
	);
}
