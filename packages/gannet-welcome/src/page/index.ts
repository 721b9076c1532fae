import type { WorkspacePlugin } from '@gannet/gannet-workspaces/page';
import { WelcomeTab, WelcomeTabTitle } from './welcome-tab';

export { WelcomeModal } from './welcome-modal';

/** What a window shows before anything else has been opened. */
export const WelcomeWorkspace: WorkspacePlugin<'Welcome'> = {
	name: 'Welcome',
	provider: ({ children }) => children,
	header: WelcomeTabTitle,
	content: WelcomeTab,
};
