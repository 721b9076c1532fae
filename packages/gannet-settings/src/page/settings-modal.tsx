import {
	Banner,
	css,
	cx,
	FormModal,
	palette,
	spacing,
	useDarkMode,
	useFocusRing,
} from '@gannet/gannet-components/page';
import { featureFlags } from '@gannet/gannet-preferences-model';
import { useHasAIFeatureCloudRolloutAccess, usePreference } from '@gannet/gannet-preferences-model/page';
import { type ComponentType, type KeyboardEvent, useRef } from 'react';
import { type SettingsTabId, saveSettings, settingsStore } from './store';
import { AISettings } from './tabs/ai';
import { GeneralSettings } from './tabs/general';
import { OIDCSettings } from './tabs/oidc';
import { FeaturePreviewSettings } from './tabs/preview';
import { PrivacySettings } from './tabs/privacy';
import { ProxySettings } from './tabs/proxy';
import { ThemeSettings } from './tabs/theme';

interface SettingsTab {
	id: SettingsTabId;
	name: string;
	Content: ComponentType;
}

const hasDevelopmentFlags = Object.values(featureFlags).some(({ stage }) => stage === 'development');

function useSettingsTabs(): SettingsTab[] {
	const hasSignIn = settingsStore.useSelector(({ settings }) => settings.enableOidc || settings.enableGenAIFeatures);
	const isAllowed = usePreference('networkTraffic');
	const hasAI = useHasAIFeatureCloudRolloutAccess() && isAllowed;
	const hasPreview = usePreference('showDevFeatureFlags') && hasDevelopmentFlags;
	return [
		{ id: 'general', name: 'General', Content: GeneralSettings },
		{ id: 'theme', name: 'Theme', Content: ThemeSettings },
		{ id: 'privacy', name: 'Privacy', Content: PrivacySettings },
		{ id: 'proxy', name: 'Proxy Configuration', Content: ProxySettings },
		...(hasSignIn ? [{ id: 'oidc' as const, name: 'OIDC', Content: OIDCSettings }] : []),
		...(hasAI ? [{ id: 'ai' as const, name: 'Artificial Intelligence', Content: AISettings }] : []),
		...(hasPreview ? [{ id: 'preview' as const, name: 'Feature Preview', Content: FeaturePreviewSettings }] : []),
	];
}

const lowWindow = '@media (max-height: 590px)';
const narrowWindow = '@media (max-width: 700px)';
const dialogStyle = css({ width: 900, maxWidth: '100%' });
const columnsStyle = css({
	display: 'grid',
	gridTemplateColumns: '200px minmax(0, 1fr)',
	gap: spacing[800],
	alignItems: 'start',
	height: 'calc(100vh - 340px)',
	minHeight: 260,
	// In a low window everything scrolls together, in a narrow one the tabs stand above the content.
	[lowWindow]: { height: 'auto' },
	[narrowWindow]: { display: 'block', height: 'auto' },
});
const panelStyle = css({
	height: '100%',
	overflow: 'auto',
	padding: `${spacing[100]}px ${spacing[200]}px`,
	[lowWindow]: { height: 'auto', overflow: 'visible' },
	[narrowWindow]: { height: 'auto', overflow: 'visible' },
});

export function SettingsModal() {
	const isOpen = settingsStore.useSelector(({ isModalOpen, loadingState }) => isModalOpen && loadingState === 'ready');
	const hasChanges = settingsStore.useSelector(({ updatedFields }) => updatedFields.length > 0);
	const tab = settingsStore.useSelector(state => state.tab);
	const saveError = settingsStore.useSelector(state => state.saveError);
	const dispatch = settingsStore.useDispatch();
	const tabs = useSettingsTabs();
	const panelFocus = useFocusRing();
	const selected = tab ? tabs.find(({ id }) => id === tab) : tabs[0];
	return (
		<FormModal
			open={isOpen}
			isEdited={hasChanges}
			title="Settings"
			submitButtonText="Save"
			submitDisabled={!hasChanges}
			onSubmit={() => dispatch(saveSettings())}
			onCancel={() => dispatch({ type: 'gannet-settings/CloseSettingsModal' })}
			contentClassName={dialogStyle}
			initialFocus='[role="tab"][aria-selected="true"], [role="tab"]'
			data-testid="settings-modal"
		>
			{saveError && <Banner variant="danger">{saveError}</Banner>}
			<div className={columnsStyle}>
				<TabList
					tabs={tabs}
					selected={selected?.id}
					onSelect={id => dispatch({ type: 'gannet-settings/SelectTab', tab: id })}
				/>
				{selected && (
					<div
						key={selected.id}
						role="tabpanel"
						id={`${selected.id}-section`}
						aria-labelledby={`${selected.id}-tab`}
						// biome-ignore lint/a11y/noNoninteractiveTabindex: whoever uses the keyboard scrolls it
						tabIndex={0}
						className={cx(panelStyle, panelFocus.className)}
						data-testid={`settings-${selected.id}`}
					>
						<selected.Content />
					</div>
				)}
			</div>
		</FormModal>
	);
}

const listStyle = css({
	display: 'grid',
	gap: spacing[50],
	// The list stays in sight, so that it leads to another tab also from the end of a long one.
	[lowWindow]: { position: 'sticky', top: 0 },
	[narrowWindow]: { position: 'static', display: 'flex', flexWrap: 'wrap' },
});
const tabStyle = css({
	padding: `${spacing[200]}px ${spacing[300]}px`,
	border: 'none',
	borderRadius: 6,
	background: 'none',
	color: 'inherit',
	font: 'inherit',
	textAlign: 'left',
	cursor: 'pointer',
});
const tabColors = {
	light: css({ '&:hover': { backgroundColor: palette.gray.light2 } }),
	dark: css({ '&:hover': { backgroundColor: palette.gray.dark3 } }),
};
const selectedColors = {
	light: css({
		fontWeight: 'bold',
		'&, &:hover': { color: palette.green.dark2, backgroundColor: palette.green.light3 },
	}),
	dark: css({ fontWeight: 'bold', '&, &:hover': { color: palette.white, backgroundColor: palette.green.dark3 } }),
};

const next = (index: number, count: number) => (index + 1) % count;
const previous = (index: number, count: number) => (index + count - 1) % count;
const steps: Record<string, typeof next> = {
	ArrowDown: next,
	ArrowRight: next,
	ArrowUp: previous,
	ArrowLeft: previous,
	Home: () => 0,
	End: (_index, count) => count - 1,
};

interface TabListProps {
	tabs: SettingsTab[];
	selected?: string;
	onSelect: (id: string) => void;
}

/** One stop for the Tab key; the arrows lead from tab to tab. */
function TabList({ tabs, selected, onSelect }: TabListProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	const list = useRef<HTMLDivElement>(null);
	const { className: focusClassName } = useFocusRing();
	const focusable = selected ?? tabs[0]?.id;

	/** A tab with a wrong value stays: nobody would see later that the value wasn't saved. */
	const leaveFor = (id: string) => {
		const mayLeave = list.current?.closest('form')?.reportValidity() ?? true;
		if (mayLeave) onSelect(id);
		return mayLeave;
	};
	const move = (event: KeyboardEvent) => {
		const index = tabs.findIndex(({ id }) => id === focusable);
		const next = tabs[steps[event.key]?.(index, tabs.length) ?? -1];
		if (!next) return;
		event.preventDefault();
		if (leaveFor(next.id)) list.current?.querySelector<HTMLElement>(`#${next.id}-tab`)?.focus();
	};
	return (
		<div
			ref={list}
			role="tablist"
			aria-label="Settings"
			aria-orientation="vertical"
			className={listStyle}
			onKeyDown={move}
		>
			{tabs.map(({ id, name }) => (
				<button
					key={id}
					type="button"
					role="tab"
					id={`${id}-tab`}
					aria-selected={id === selected}
					aria-controls={`${id}-section`}
					tabIndex={id === focusable ? 0 : -1}
					className={cx(tabStyle, focusClassName, tabColors[theme], id === selected && selectedColors[theme])}
					onClick={() => leaveFor(id)}
				>
					{name}
				</button>
			))}
		</div>
	);
}
