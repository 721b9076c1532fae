/*
 * Builds the tree of providers around the home screen. Preferences and the logger are outermost,
 * because what lies further in reads them: ThemedRoot, for one, asks for a preference. The
 * storages for connections, queries and data models come from the caller and are handed down
 * through their own providers. The error boundary sits inside the stores and around the services
 * and Home, so an error while drawing Home leaves the providers above it mounted.
 */
import type { ConnectionStorage } from '@gannet/connection-storage';
import { ConnectionStorageProvider } from '@gannet/connection-storage/page';
import { getPathForFile, showOpenDialog, showSaveDialog } from '@gannet/desktop-runtime/page';
import { AppRegistryProvider, useHostService } from '@gannet/gannet-app-registry/page';
import { GannetInstanceStore } from '@gannet/gannet-app-stores/page';
import {
	Body,
	createDesktopFileInputBackend,
	css,
	cx,
	ErrorBoundary,
	FileInputBackendProvider,
	GannetComponentsProvider,
	getScrollbarStyles,
	openToast,
	palette,
} from '@gannet/gannet-components/page';
import { GannetConnections } from '@gannet/gannet-connections/page';
import { DataModelStorageProvider } from '@gannet/gannet-data-modeling/storage';
import { FieldStore } from '@gannet/gannet-field-store/page';
import { SkyloftAiServiceProvider } from '@gannet/gannet-generative-ai/page';
import { createLogger } from '@gannet/gannet-logging';
import { LoggerProvider } from '@gannet/gannet-logging/page';
import { type PreferencesAccess, parseProxyPreference } from '@gannet/gannet-preferences-model';
import { PreferencesProvider, usePreference } from '@gannet/gannet-preferences-model/page';
import { connectionDescriberName, useTelemetry } from '@gannet/gannet-telemetry';
import type { FileBackend } from '@gannet/gannet-user-data';
import { MyQueriesStorageProvider } from '@gannet/my-queries-storage/page';
import { SkyloftServiceProvider } from '@gannet/skyloft-service/page';
import type { ComponentProps, ReactNode } from 'react';
import { Home } from './home';

/** File fields open the dialogs of the runtime. */
const createFileInputBackend = createDesktopFileInputBackend({ showOpenDialog, showSaveDialog, getPathForFile });

/**
 * Taken from the component itself, so that the callbacks passed through here keep the types it
 * expects.
 */
type ConnectionsProps = ComponentProps<typeof GannetConnections>;

/**
 * Takes in all props of Home, so a new required prop of Home is at once required here too.
 * RootProviders picks out what it needs itself and hands the rest on unchanged. A name that is
 * picked out no longer reaches Home.
 */
interface RootProvidersProps
	extends Pick<ConnectionsProps, 'connectFn' | 'onAutoconnectInfoRequest'>,
		ComponentProps<typeof Home> {
	/**
	 * Used in two ways: as the value of the provider, and directly when a connection is described,
	 * since RootProviders stands above its own providers.
	 */
	preferences: PreferencesAccess;
	connectionStorage: ConnectionStorage;
	/** The files in which the user's records are kept. */
	userData: FileBackend;
}

/** The window: around everything what every feature relies on, inside it the home screen. */
export function RootProviders({
	preferences,
	connectionStorage,
	userData,
	connectFn,
	onAutoconnectInfoRequest,
	...homeProps
}: RootProvidersProps) {
	// The describer's work is done in the host, which serves it under the same name. The proxy
	// preference is read and parsed within each request and not once while drawing, so no value
	// from an earlier drawing is kept.
	const describer = useHostService(connectionDescriberName);
	return (
		<PreferencesProvider value={preferences}>
			<LoggerProvider value={{ createLogger }}>
				<AppRegistryProvider scopeName="Application Root">
					<ThemedRoot>
						<ConnectionStorageProvider value={connectionStorage}>
							<FileInputBackendProvider createFileInputBackend={createFileInputBackend}>
								<GannetConnections
									appName={homeProps.appName}
									connectFn={connectFn}
									onAutoconnectInfoRequest={onAutoconnectInfoRequest}
									onExtraConnectionDataRequest={info =>
										describer.describe(info, parseProxyPreference(preferences.getPreferences().proxy))
									}
									doNotReconnectDisconnectedAutoconnectInfo
									onFailToLoadConnections={showLoadError}
								>
									<GannetInstanceStore>
										<FieldStore>
											<MyQueriesStorageProvider backend={userData}>
												<DataModelStorageProvider backend={userData}>
													<ErrorBoundary displayName={homeProps.appName} onError={error => reportError(error)}>
														<SkyloftServiceProvider>
															<SkyloftAiServiceProvider>
																<Home {...homeProps} />
															</SkyloftAiServiceProvider>
														</SkyloftServiceProvider>
													</ErrorBoundary>
												</DataModelStorageProvider>
											</MyQueriesStorageProvider>
										</FieldStore>
									</GannetInstanceStore>
								</GannetConnections>
							</FileInputBackendProvider>
						</ConnectionStorageProvider>
					</ThemedRoot>
				</AppRegistryProvider>
			</LoggerProvider>
		</PreferencesProvider>
	);
}

/**
 * Defined below its user, which works because RootProviders reads it only when it draws, after the
 * whole module has run.
 */
const showLoadError = ({ message }: Error) =>
	openToast('failed-to-load-connections', {
		title: 'Failed to load connections',
		description: message,
		variant: 'warning',
	});

/**
 * A height in percent counts from the parent's height, so each element between the body and the
 * home screen needs one. Without it in one place, the home screen's own 100% would have nothing to
 * fill.
 */
const fullSize = css({ height: '100%' });
/**
 * The isolation opens a stacking context: a z-index inside the window is compared only with others
 * inside it, not with those of elements placed next to it in the portal container.
 */
const windowStyle = css({ height: '100%', overflow: 'hidden', isolation: 'isolate' });
/**
 * Both classes are made once when the module loads. Drawing only chooses between them by darkMode.
 */
const themes = {
	light: css({ backgroundColor: palette.white, color: palette.gray.dark2 }),
	dark: css({ backgroundColor: palette.black, color: palette.white }),
};

/**
 * Applies theme, scrollbars and context menus, and turns what users do with guide cues and signals
 * into usage events. It must be drawn inside PreferencesProvider, as it reads a preference. The
 * ref marks the element that serves as container for portals; it encloses the themed element.
 */
function ThemedRoot({ children }: { children: ReactNode }) {
	const track = useTelemetry();
	const enableContextMenus = usePreference('enableContextMenus');
	return (
		<GannetComponentsProvider
			utmSource="gannet"
			utmMedium="product"
			disableContextMenus={!enableContextMenus}
			onNextGuideGue={cue => track('Guide Cue Dismissed', { ...cue })}
			onNextGuideCueGroup={({ groupSteps, ...cue }) => {
				// Leaving a group at its last step isn't recorded as dismissing the group. With
				// groupSteps 3, step 1 is recorded and step 3 isn't. groupSteps itself is left out
				// of the event.
				if (groupSteps !== cue.step) track('Guide Cue Group Dismissed', cue);
			}}
			onSignalMount={id => track('Signal Shown', { id })}
			onSignalOpen={id => track('Signal Opened', { id })}
			onSignalPrimaryActionClick={id => track('Signal Action Button Clicked', { id })}
			onSignalLinkClick={id => track('Signal Link Clicked', { id })}
			onSignalClose={id => track('Signal Closed', { id })}
		>
			{({ darkMode, portalContainerRef }) => (
				<Body as="div" className={fullSize}>
					<div ref={portalContainerRef} className={cx(fullSize, getScrollbarStyles(darkMode))}>
						<div
							className={cx(windowStyle, themes[darkMode ? 'dark' : 'light'])}
							data-theme={darkMode ? 'Dark' : 'Light'}
						>
							{children}
						</div>
					</div>
				</Body>
			)}
		</GannetComponentsProvider>
	);
}
