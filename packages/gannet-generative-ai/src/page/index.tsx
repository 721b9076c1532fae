/*
 * Makes one AI service for a window and hands it down through a React context. The provider builds
 * it from the located cloud services, preferences and logger; the locator and the dialog component
 * read it from the same context. Where there is no cloud service the context holds undefined, and
 * both do without.
 */
import { createServiceLocator } from '@gannet/gannet-app-registry';
import { createServiceProvider } from '@gannet/gannet-app-registry/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator, useIsAIFeatureEnabled } from '@gannet/gannet-preferences-model/page';
import { cloudServicesLocator } from '@gannet/skyloft-service/page';
import { createContext, type ReactNode, useContext, useMemo } from 'react';
import { AiAccess } from './ai-access';
import { SkyloftAiService } from './ai-service';
import { AiSignInModal } from './ai-sign-in-modal';

export { AiEntryButton } from './ai-entry-button';
export { type AcceptedAnswer, AiPrompt, UnusableAnswerError } from './ai-prompt';
export { AiPromptInput } from './ai-prompt-input';
export { AiDisclaimer } from './ai-sign-in-modal';
export type { AiContent } from './answers';
export { useAiFilterPlaceholder } from './use-ai-filter-placeholder';
export { useIsGenerating } from './use-prompt-state';

const SkyloftAiContext = createContext<SkyloftAiService | undefined>(undefined);
const loggerLocator = createLoggerLocator('SKYLOFT-AI-SERVICE');

/** Lets the features of a window generate queries, where the cloud service is known. */
export const SkyloftAiServiceProvider = createServiceProvider(function SkyloftAiServiceProvider({
	children,
}: {
	children?: ReactNode;
}) {
	const cloud = cloudServicesLocator();
	const preferences = preferencesLocator();
	const logger = loggerLocator();
	// The service holds the state of the consent and its constructor saves a preference. Made anew
	// on each render, it would lose an open request and save again.
	const service = useMemo(
		() =>
			cloud && new SkyloftAiService(new AiAccess(cloud.skyloftAuthService), cloud.skyloftService, preferences, logger),
		[cloud, preferences, logger],
	);
	return <SkyloftAiContext value={service}>{children}</SkyloftAiContext>;
});

/** Gives nothing where queries can't be generated. */
export const skyloftAiServiceLocator = createServiceLocator(
	() => useContext(SkyloftAiContext),
	'skyloftAiServiceLocator',
);

/** The dialogs that come before the AI features. */
export function GannetGenerativeAI() {
	// Must be rendered inside the provider, or no dialog answers a request for access and the
	// request stays pending.
	const service = useContext(SkyloftAiContext);
	const isEnabled = useIsAIFeatureEnabled();
	return service && isEnabled && <AiSignInModal access={service.access} />;
}
