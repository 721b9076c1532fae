import { useObservableState } from '@gannet/skyloft-service/page';
import type { AiPrompt } from './ai-prompt';

type PromptState = Pick<ReturnType<AiPrompt['getState']>, 'status' | 'isInputVisible'>;

const closed: PromptState = { status: 'ready', isInputVisible: false };
const noPrompt = { subscribe: () => () => {}, getState: () => closed };

/** For what stands beside a prompt, and stands there as well where there is none. */
export const usePromptState = (prompt?: AiPrompt) => useObservableState<PromptState>(prompt ?? noPrompt);

/** Whether an answer is under way, which takes the place of what the user has written. */
export const useIsGenerating = (prompt?: AiPrompt): boolean => usePromptState(prompt).status === 'fetching';
