export { isMac } from '@gannet/desktop-runtime/page';
export {
	Badge,
	BadgeVariant,
	Banner,
	Body,
	Cell,
	Checkbox,
	Code,
	Combobox,
	ComboboxOption,
	ConfirmationModalVariant,
	codePalette,
	createGlyphComponent,
	css,
	cx,
	Description,
	Footer as ModalFooter,
	findWayBack,
	fontFamilies,
	GuideCue as PALGuideCue,
	H3,
	HeaderCell,
	HeaderRow,
	InfoSprinkle,
	InlineCode,
	keyframes,
	Label,
	Language,
	MarketingModal,
	Menu,
	MenuItem,
	ModelTable,
	Option,
	OptionGroup,
	Overline,
	PalisadeProvider,
	ParagraphSkeleton,
	Pipeline,
	palette,
	Radio,
	RadioBox,
	RadioGroup,
	Row,
	SearchInput,
	SegmentedControl,
	SegmentedControlOption,
	Select,
	SkyloftNavGraphic,
	SplitButton,
	Stage,
	Subtitle,
	spacing,
	Tab,
	Table,
	TableBody,
	TableHead,
	Tabs,
	TextArea,
	Toggle,
	Tooltip,
	useMergeRefs,
	usePalisadeTable,
	VisuallyHidden,
} from '@gannet/kit/page';
export { lighten, rgba, transparentize } from 'polished';
export { mergeProps, useId } from 'react-aria';
export { Breadcrumbs } from './breadcrumbs/breadcrumbs';
export { BSONValue } from './bson-value/bson-value';
export { valueText } from './bson-value/value-text';
export { ComboboxWithCustomOption } from './combobox-with-custom-option/combobox-with-custom-option';
export { confirmReplacement } from './confirmations/confirm-replacement';
export { showConfirmation, untilDialogIsLeft } from './confirmations/confirmations';
export { showErrorDetails, showPrompt } from './confirmations/prompts';
export { useContextMenuGroups, useContextMenuItems } from './context-menu/context-menu';
export { formatDate, useFormattedDate } from './dates/formatted-date';
export { DocumentList } from './document-editor/document-list';
export { keepLineEnds } from './document-editor/value-editor';
export { DrawerAnchor } from './drawer-sections/drawer-anchor';
export { useDrawerActions } from './drawer-sections/drawer-content-provider';
export { DrawerSection } from './drawer-sections/drawer-section';
export { EmptyContent } from './empty-content/empty-content';
export { ErrorBoundary } from './error-boundary/error-boundary';
export { FeedbackPopover } from './feedback-popover/feedback-popover';
export {
	createDesktopFileInputBackend,
	FileInputBackendProvider,
	useFileInputBackend,
} from './file-inputs/file-input-backend';
export { FilePickerDialog } from './file-inputs/file-picker-dialog';
export { FileSelector } from './file-inputs/file-selector';
export { Accordion } from './form-blocks/accordion';
export { CollapsibleFieldSet } from './form-blocks/collapsible-field-set';
export { FormFieldContainer } from './form-blocks/form-field-container';
export { InlineDefinition } from './form-blocks/inline-definition';
export { OptionsToggle } from './form-blocks/options-toggle';
export { SelectList } from './form-blocks/select-list';
export { ErrorSummary, WarningSummary } from './form-blocks/summaries';
export { resetGlobalCSS } from './global-styles/reset';
export { getScrollbarStyles } from './global-styles/scrollbars';
export { ChevronCollapse } from './graphics/chevron-collapse';
export { GannetMark } from './graphics/gannet-mark';
export { IndexIcon } from './graphics/index-icon';
export { DocumentIcon, NoSavedItemsIcon, PngIcon, RulesIcon, SchemaIcon } from './graphics/pictures';
export { ServerIcon } from './graphics/server-icon';
export { GuideCue } from './guide-cue/guide-cue';
export { HorizontalRule } from './horizontal-rule/horizontal-rule';
export { formatHotkey } from './hotkeys/format-hotkey';
export { KeyboardShortcut } from './hotkeys/keyboard-shortcut';
export { useHotkeys } from './hotkeys/use-hotkeys';
export { IndexBadge, IndexKeysBadge } from './index-badge/index-badge';
export { InlineInfoLink } from './inline-info-link/inline-info-link';
export { InsightsChip } from './insights/insights-chip';
export { type InsightSignal, PerformanceSignals } from './insights/performance-signals';
export { SignalPopover } from './insights/signal-popover';
export { focusRing, useFocusRing } from './interaction/focus-ring';
export { isField } from './interaction/is-field';
export { rafraf } from './interaction/rafraf';
export { useComplaintAfterPause } from './interaction/use-complaint-after-pause';
export { useDefaultAction } from './interaction/use-default-action';
export { useDOMRect } from './interaction/use-dom-rect';
export { useEffectOnChange } from './interaction/use-effect-on-change';
export { useFocusInPlace, useFocusOnChange } from './interaction/use-focus-in-place';
export { useFocusState } from './interaction/use-focus-state';
export { useHoverState } from './interaction/use-hover-state';
export { useIsNear } from './interaction/use-is-near';
export { useKeptFocus } from './interaction/use-kept-focus';
export { InteractivePopover } from './interactive-popover/interactive-popover';
export {
	type ExpandedActionProps,
	type ItemAction,
	type ItemActions,
	splitBySeparator,
} from './item-actions/actions';
export { DropdownMenuButton } from './item-actions/dropdown-menu-button';
export { ItemActionControls } from './item-actions/item-action-controls';
export { ItemActionGroup } from './item-actions/item-action-group';
export { ItemActionMenu } from './item-actions/item-action-menu';
export { KeylineCard } from './keyline-card/keyline-card';
export { ListEditor } from './list-editor/list-editor';
export { loadWhenDrawn } from './load-when-drawn/load-when-drawn';
export { LoadingState } from './loading-state/loading-state';
export { FormModal } from './modals/form-modal';
export { InfoModal } from './modals/info-modal';
export { Modal } from './modals/modal';
export { FooterButton as ModalFooterButton, ModalBody, ModalHeader } from './modals/modal-parts';
export { usePersistedState } from './persisted-state/use-persisted-state';
export { Placeholder } from './placeholder/placeholder';
export { GannetComponentsProvider } from './provider/provider';
export { defaultSidebarWidth, leastSidebarWidth, ResizableSidebar } from './sidebar/resizable-sidebar';
export { ResizeDirection, ResizeHandle } from './sidebar/resize-handle';
export { type SortState, useSortControls } from './sort-controls/sort-controls';
export { useSortedItems } from './sort-controls/use-sorted-items';
export { RefreshIcon } from './spin-loader/refresh-icon';
export { CancelLoader, lateLoaderStyle, SpinLoader, SpinLoaderWithLabel } from './spin-loader/spin-loader';
export { TabNavBar } from './tab-nav-bar/tab-nav-bar';
export { Theme, ThemeProvider, useDarkMode } from './theme/dark-mode';
export { urlWithUtmParams, useRequiredURLSearchParams } from './theme/maker-links';
export { tellOfUnreadable } from './toasts/tell-of-unreadable';
export { ToastBody } from './toasts/toast-body';
export { closeToast, openToast } from './toasts/toasts';
export { VirtualGrid, type VirtualGridCellProps } from './virtual-grid/virtual-grid';
export { useOverscan, useTextSearch } from './virtual-list/text-search';
export { VirtualList, type VirtualListRef } from './virtual-list/virtual-list';
export { describeDialog, findWork, protectWork, WorkPlace } from './work/work';
export { WorkspaceContainer } from './workspace-container/workspace-container';
export { type TabTheme, TabThemeProvider, useTabTheme } from './workspace-tabs/tab-theme';
export { getTabTitleId, WorkspaceTab } from './workspace-tabs/workspace-tab';
export { WorkspaceTabs } from './workspace-tabs/workspace-tabs';
export { ConfirmationModal } from './wrappers/confirmation-modal';
export { Icon } from './wrappers/icon';
export { Button, IconButton, Link } from './wrappers/links';
export { RadioBoxGroup } from './wrappers/radio-box-group';
export { TextInput } from './wrappers/text-input';
