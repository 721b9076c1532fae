import { createContext, type ReactNode, useContext, useEffect, useRef, useState } from 'react';
import { AppRegistry, globalAppRegistry, type TabRegistry } from '../app-registry';

export const GlobalAppRegistryContext = createContext(globalAppRegistry);
export const LocalAppRegistryContext = createContext<TabRegistry | null>(null);

export const useGlobalAppRegistry = (): AppRegistry => useContext(GlobalAppRegistryContext);

interface AppRegistryProviderProps {
	children?: ReactNode;
	/** The registry of this scope when somebody else keeps it; otherwise the scope makes one. */
	localAppRegistry?: AppRegistry | TabRegistry;
	/** False leaves a given registry active when the scope leaves the screen. */
	deactivateOnUnmount?: boolean;
	/** Names the scope for people who look at the component tree. */
	scopeName?: string;
}

/** Opens a scope: plugins below it are activated once in its registry. The outermost scope is the global one. */
export function AppRegistryProvider({
	children,
	localAppRegistry,
	deactivateOnUnmount = true,
}: AppRegistryProviderProps) {
	const globalRegistry = useGlobalAppRegistry();
	const isOutermost = useContext(LocalAppRegistryContext) === null;
	const [{ registry, deactivates }] = useState(() => ({
		registry: (localAppRegistry ?? (isOutermost ? globalRegistry : new AppRegistry())) as TabRegistry,
		deactivates: !localAppRegistry || deactivateOnUnmount,
	}));
	const isShown = useRef(false);
	useEffect(() => {
		isShown.current = true;
		return () => {
			isShown.current = false;
			// React's strict mode takes every new component off the screen once and puts it straight back.
			queueMicrotask(() => {
				if (deactivates && !isShown.current) registry.deactivate();
			});
		};
	}, [registry, deactivates]);
	return <LocalAppRegistryContext value={registry}>{children}</LocalAppRegistryContext>;
}
