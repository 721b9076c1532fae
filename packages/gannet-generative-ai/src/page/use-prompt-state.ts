import { useStoreState } from '@gannet/gannet-app-registry/page';
import type { AiPrompt } from './ai-prompt';

type PromptState = Pick<AiPrompt['state'], 'status' | 'isInputVisible'>;

const closed: PromptState = { status: 'ready', isInputVisible: false };
const noPrompt = { listen: () => () => {}, state: closed };

/** For what stands beside a prompt, and stands there as well where there is none. */
export const usePromptState = (prompt?: AiPrompt) => useStoreState<PromptState>(prompt ?? noPrompt);

/** Whether an answer is under way, which takes the place of what the user has written. */
export const useIsGenerating = (prompt?: AiPrompt): boolean => usePromptState(prompt).status === 'fetching';
