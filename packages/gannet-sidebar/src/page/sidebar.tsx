/*
 * Renders the navigation column: a header, buttons that open workspaces and the tree of
 * connections, with two modals beside them. What is chosen on an item of the tree goes to the
 * handler from useItemAction, which can set one of two connection ids held in NavigationSidebar.
 * An id that is set opens its modal, and closing the modal clears the id again. An error boundary
 * surrounds it all and logs what fails while rendering.
 */
import { useGlobalAppRegistry } from '@gannet/gannet-app-registry/page';
import {
	css,
	cx,
	defaultSidebarWidth,
	ErrorBoundary,
	HorizontalRule,
	Icon,
	ItemActionControls,
	ResizableSidebar,
	Subtitle,
	spacing,
	useFocusRing,
} from '@gannet/gannet-components/page';
import { useConnectionForId } from '@gannet/gannet-connections/page';
import { useLogger } from '@gannet/gannet-logging/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useActiveWorkspace, useOpenWorkspace, useWorkspacePlugins } from '@gannet/gannet-workspaces/page';
import { type ComponentProps, useState } from 'react';
import { ConnectionInfoModal } from './connection-info-modal';
import { ConnectionsNavigation } from './connections-navigation';
import { CSFLEConnectionModal } from './csfle-connection-modal';
import { useItemAction } from './use-item-action';

/**
 * The failure notice takes the place of the resizable sidebar, so it needs a width of its own.
 */
const failureStyle = css({ alignSelf: 'start', width: defaultSidebarWidth });

/**
 * A boundary catches only what its descendants throw. The hooks of the sidebar therefore run in
 * NavigationSidebar and not here, where their errors would pass it by.
 */
export function Sidebar() {
	const { log, veltoLogId } = useLogger('GANNET-SIDEBAR-UI');
	return (
		<ErrorBoundary
			displayName="Sidebar"
			className={failureStyle}
			onError={({ message }, errorInfo) =>
				log.error(veltoLogId(1_001_000_148), 'Sidebar', 'Rendering sidebar failed', { error: message, errorInfo })
			}
		>
			<NavigationSidebar />
		</ErrorBoundary>
	);
}

const navigationStyle = css({
	display: 'flex',
	flexDirection: 'column',
	gap: spacing[200],
	height: '100%',
	paddingTop: spacing[400],
});
function NavigationSidebar() {
	const [csfleModalConnectionId, setCsfleModalConnectionId] = useState<string>();
	const [infoModalConnectionId, setInfoModalConnectionId] = useState<string>();
	// Hooks have to run on every render, so the lookup is made even while no id is set.
	const infoModalConnection = useConnectionForId(infoModalConnectionId ?? '');
	const onItemAction = useItemAction({
		onOpenConnectionInfo: setInfoModalConnectionId,
		onOpenCsfleModal: setCsfleModalConnectionId,
	});
	// Visibility depends on the id alone. When a connection drops while its info is open, the
	// modal stays visible and gets undefined until it is closed.
	return (
		<ResizableSidebar useNewTheme>
			<nav aria-label="Connections" className={navigationStyle}>
				<SidebarHeader />
				<NavigationItems />
				<HorizontalRule />
				<ConnectionsNavigation onItemAction={onItemAction} />
			</nav>
			<CSFLEConnectionModal
				connectionId={csfleModalConnectionId}
				onClose={() => setCsfleModalConnectionId(undefined)}
			/>
			<ConnectionInfoModal
				connectionInfo={infoModalConnection?.status === 'connected' ? infoModalConnection.info : undefined}
				isVisible={infoModalConnectionId !== undefined}
				close={() => setInfoModalConnectionId(undefined)}
			/>
		</ResizableSidebar>
	);
}

const headerStyle = css({
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'space-between',
	padding: `0 ${spacing[400]}px`,
});
const titleStyle = css({ margin: 0, color: 'inherit' });

/**
 * The name of an action is also the event that is emitted, so renaming one here cuts off those who
 * listen for it.
 */
function SidebarHeader() {
	const registry = useGlobalAppRegistry();
	return (
		<div className={headerStyle}>
			<Subtitle as="h1" className={titleStyle}>
				Gannet
			</Subtitle>
			<ItemActionControls
				actions={[{ action: 'open-gannet-settings', label: 'Gannet Settings', icon: 'Settings' }]}
				onAction={action => registry.emit(action)}
				iconSize="small"
			/>
		</div>
	);
}

/** What the window has besides connections. */
function NavigationItems() {
	// Undefined without an active workspace, in which case neither button is marked.
	const type = useActiveWorkspace()?.type;
	const { hasWorkspacePlugin } = useWorkspacePlugins();
	const { openMyQueriesWorkspace, openDataModelingWorkspace } = useOpenWorkspace();
	// The preference isn't enough by itself: the button also needs the workspace plugin.
	const enableDataModeling = usePreference('enableDataModeling');
	return (
		<>
			{hasWorkspacePlugin('My Queries') && (
				<NavigationButton
					label="My Queries"
					glyph="CurlyBraces"
					isActive={type === 'My Queries'}
					onClick={() => openMyQueriesWorkspace()}
				/>
			)}
			{enableDataModeling && hasWorkspacePlugin('Data Modeling') && (
				<NavigationButton
					label="Data Modeling"
					glyph="Diagram"
					isActive={type === 'Data Modeling'}
					onClick={openDataModelingWorkspace}
				/>
			)}
		</>
	);
}

const buttonStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: spacing[200],
	width: '100%',
	height: 32,
	padding: `0 ${spacing[400]}px`,
	border: 'none',
	color: 'var(--item-color)',
	backgroundColor: 'var(--item-bg-color)',
	cursor: 'pointer',
	'&:hover': { backgroundColor: 'var(--item-bg-color-hover)' },
});
/**
 * The hover rule of buttonStyle is more specific than a plain background, so the active colour is
 * set for hovering too. Otherwise the active button would change under the pointer.
 */
const activeStyle = css({
	color: 'var(--item-color-active)',
	fontWeight: 'bold',
	'&, &:hover': { backgroundColor: 'var(--item-bg-color-active)' },
});

interface NavigationButtonProps {
	label: string;
	/**
	 * Taken from Icon, so that a glyph it doesn't know fails to compile.
	 */
	glyph: ComponentProps<typeof Icon>['glyph'];
	isActive: boolean;
	onClick: () => void;
}

/**
 * The label names the button, hence the icon is only presentational. activeStyle comes last in cx
 * so that it wins over buttonStyle.
 */
function NavigationButton({ label, glyph, isActive, onClick }: NavigationButtonProps) {
	const { className } = useFocusRing({ radius: 0 });
	return (
		<button
			type="button"
			aria-current={isActive ? 'page' : undefined}
			className={cx(className, buttonStyle, isActive && activeStyle)}
			onClick={onClick}
		>
			<Icon glyph={glyph} role="presentation" />
			{label}
		</button>
	);
}
