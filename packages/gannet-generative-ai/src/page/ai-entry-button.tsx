/*
 * Renders the button that opens an `AiPrompt`, and nothing while the AI features are off or the
 * input is open. The component stays mounted even when it renders nothing, so it still notices the
 * input closing.
 */
import { useStoreState } from '@gannet/gannet-app-registry/page';
import { Button, Icon, useFocusOnChange } from '@gannet/gannet-components/page';
import { useIsAIFeatureEnabled } from '@gannet/gannet-preferences-model/page';
import { useRef } from 'react';
import type { AiPrompt } from './ai-prompt';

/** Opens the prompt. Gets the focus back when the prompt is closed. */
export function AiEntryButton({ prompt, type }: { prompt: AiPrompt; type: 'query' | 'aggregation' }) {
	const isEnabled = useIsAIFeatureEnabled();
	const { isInputVisible } = useStoreState(prompt);
	const button = useRef<HTMLButtonElement>(null);
	// Has to stand above the early return, since React needs the same hooks on each render.
	useFocusOnChange(isInputVisible, () => button.current?.focus());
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
