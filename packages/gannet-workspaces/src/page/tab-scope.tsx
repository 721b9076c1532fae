import { AppRegistryProvider } from '@gannet/gannet-app-registry/page';
import { NamespaceProvider } from '@gannet/gannet-app-stores/page';
import { css, rafraf } from '@gannet/gannet-components/page';
import {
	ConnectionInfoProvider,
	ConnectionTabThemeProvider,
	DataServiceObstacleProvider,
} from '@gannet/gannet-connections/page';
import { type ComponentType, type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import { describeLoss, isLost } from './lost-collection';
import { workspacesStore } from './store';
import { getLocalAppRegistryForTab } from './tab-registries';
import { getNamespaceMemory, useOnTabReplace, useTabState, WorkspaceTabStateProvider } from './tab-state';
import type { WorkspaceTabRecord } from './workspace';

/** What the plugin and the components of a workspace get from its tab. */
export function getWorkspaceProps(tab: WorkspaceTabRecord): object {
	switch (tab.type) {
		case 'Shell':
			return { initialEvaluate: tab.initialEvaluate, initialInput: tab.initialInput };
		case 'Collections':
			return { namespace: tab.namespace };
		case 'Collection': {
			const { id: tabId, type: _type, connectionId: _connectionId, lost: _lost, ...props } = tab;
			return { tabId, ...props };
		}
		default:
			return {};
	}
}

interface TabScopeProps {
	tab: WorkspaceTabRecord;
	provider: ComponentType<{ children?: ReactNode }>;
	/** Called when the tab's namespace doesn't exist, with the database if that does. */
	onNamespaceFallback?(namespace: string | null): void;
	children?: ReactNode;
}

/** Everything that a tab's header and content find around them. */
export function TabScope({ tab, provider: Provider, onNamespaceFallback, children }: TabScopeProps) {
	const { getState } = workspacesStore.useStore();
	const [memory] = useState(() => getNamespaceMemory(tab.id));
	/** An insert would create the collection anew under its old name. */
	const findObstacle = useCallback(() => {
		const latest = getState().tabs.find(({ id }) => id === tab.id);
		return latest && isLost(latest) ? describeLoss(latest) : undefined;
	}, [getState, tab.id]);
	let scoped = <Provider {...getWorkspaceProps(tab)}>{children}</Provider>;
	if ('namespace' in tab) {
		scoped = (
			<NamespaceProvider namespace={tab.namespace} onNamespaceFallbackSelect={onNamespaceFallback} memory={memory}>
				<DataServiceObstacleProvider value={findObstacle}>{scoped}</DataServiceObstacleProvider>
			</NamespaceProvider>
		);
	}
	if ('connectionId' in tab) {
		scoped = (
			<ConnectionTabThemeProvider connectionId={tab.connectionId}>
				<ConnectionInfoProvider connectionInfoId={tab.connectionId}>{scoped}</ConnectionInfoProvider>
			</ConnectionTabThemeProvider>
		);
	}
	return (
		<WorkspaceTabStateProvider id={tab.id}>
			{/* The plugins of a tab stay active while another tab is on the screen. The store ends them with the tab. */}
			<AppRegistryProvider
				key={tab.id}
				scopeName="Workspace Tab"
				localAppRegistry={getLocalAppRegistryForTab(tab.id)}
				deactivateOnUnmount={false}
			>
				{scoped}
			</AppRegistryProvider>
		</WorkspaceTabStateProvider>
	);
}

const noBoxStyle = css({ display: 'contents' });

/** Keeps other workspaces from taking the tab's place once the user has done something in it. */
export function TabInteractionTracker({ children }: { children: ReactNode }) {
	const [hasInteractedOnce, setHasInteractedOnce] = useTabState('hasInteractedOnce', false);
	useOnTabReplace(() => !hasInteractedOnce);
	const stop = useRef<() => void>(undefined);
	useEffect(
		() => () => {
			stop.current?.();
			stop.current = undefined;
		},
		[],
	);

	// What the first click or key itself opens may still take the tab's place.
	const handleInteraction = () => {
		if (!hasInteractedOnce) stop.current ??= rafraf(() => setHasInteractedOnce(true));
	};
	return (
		// biome-ignore lint/a11y/noStaticElementInteractions: it only notices what happens inside
		<div className={noBoxStyle} onKeyDown={handleInteraction} onClickCapture={handleInteraction}>
			{children}
		</div>
	);
}
