import { useObservableState } from '@gannet/skyloft-service/page';
import type { AiPrompt } from './ai-prompt';

const ready = { status: 'ready' };
const noPrompt = { subscribe: () => () => {}, getState: () => ready };

/** Whether an answer is under way, which takes the place of what the user has written. */
export const useIsGenerating = (prompt?: AiPrompt): boolean =>
	useObservableState<{ status: string }>(prompt ?? noPrompt).status === 'fetching';
