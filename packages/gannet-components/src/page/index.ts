export { isMac } from '@gannet/desktop-runtime/page';
export {
	Badge,
	BadgeVariant,
	Banner,
	BannerVariant,
	Body,
	ButtonSize,
	ButtonVariant,
	breakpoints,
	Card,
	Cell,
	Checkbox,
	Chip,
	Code,
	Combobox,
	ComboboxGroup,
	ComboboxOption,
	ConfirmationModalVariant,
	cache,
	codePalette,
	createGlyphComponent,
	createIconComponent,
	css,
	cx,
	Description,
	Disclaimer,
	DrawerDisplayMode,
	ExpandedContent,
	Footer as ModalFooter,
	findWayBack,
	flush,
	fontFamilies,
	GuideCue as PALGuideCue,
	getRegisteredStyles,
	H1,
	H2,
	H3,
	HeaderCell,
	HeaderRow,
	hydrate,
	InfoSprinkle,
	InlineCode,
	InlineKeyCode,
	injectGlobal,
	keyframes,
	Label,
	Language,
	MarketingModal,
	Menu,
	MenuItem,
	MenuSeparator,
	ModelTable,
	merge,
	Option,
	OptionGroup,
	Overline,
	PalisadeProvider,
	ParagraphSkeleton,
	Pipeline,
	Popover,
	Portal,
	palette,
	Radio,
	RadioBox,
	RadioBoxSize,
	RadioGroup,
	Row,
	SearchInput,
	SegmentedControl,
	SegmentedControlOption,
	Select,
	SelectSize,
	SkyloftNavGraphic,
	SplitButton,
	Stage,
	Subtitle,
	sheet,
	spacing,
	styleInstance,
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
	usePrevious,
	VeltoDBLogo,
	VeltoDBLogoMark,
	VisuallyHidden,
} from '@gannet/kit/page';
export { flexRender, getExpandedRowModel, getFilteredRowModel } from '@tanstack/react-table';
export { lighten, rgba, transparentize } from 'polished';
export { mergeProps, useId } from 'react-aria';
export { Breadcrumbs } from './breadcrumbs/breadcrumbs';
export { BSONValue, BSONValueContainer } from './bson-value/bson-value';
export { valueText } from './bson-value/value-text';
export { ComboboxWithCustomOption } from './combobox-with-custom-option/combobox-with-custom-option';
export { confirmReplacement } from './confirmations/confirm-replacement';
export { ConfirmationModalArea } from './confirmations/confirmation-area';
export { showConfirmation, untilDialogIsLeft } from './confirmations/confirmations';
export { showErrorDetails, showPrompt } from './confirmations/prompts';
export { ContentWithFallback } from './content-with-fallback/content-with-fallback';
export { FadeInPlaceholder } from './content-with-fallback/fade-in-placeholder';
export { useContextMenuGroups, useContextMenuItems } from './context-menu/context-menu';
export { formatDate, useFormattedDate } from './dates/formatted-date';
export { DocumentList } from './document-editor/document-list';
export { useLineEnds } from './document-editor/value-editor';
export { DrawerAnchor } from './drawer-sections/drawer-anchor';
export { DrawerContentProvider, useDrawerActions } from './drawer-sections/drawer-content-provider';
export { DrawerSection, type DrawerSectionProps } from './drawer-sections/drawer-section';
export { EmptyContent } from './empty-content/empty-content';
export { ErrorBoundary } from './error-boundary/error-boundary';
export { FeedbackPopover } from './feedback-popover/feedback-popover';
export {
	createDesktopFileInputBackend,
	createDummyFileInputBackend,
	type FileInputBackend,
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
export { getScrollbarStyles, useScrollbars } from './global-styles/scrollbars';
export { ChevronCollapse } from './graphics/chevron-collapse';
export { GannetMark } from './graphics/gannet-mark';
export { IndexIcon } from './graphics/index-icon';
export {
	DocumentIcon,
	FavoriteIcon,
	NoSavedItemsIcon,
	PngIcon,
	RulesIcon,
	SchemaIcon,
} from './graphics/pictures';
export { ServerIcon } from './graphics/server-icon';
export { GuideCue } from './guide-cue/guide-cue';
export { GuideCueProvider } from './guide-cue/guide-cue-provider';
export { HorizontalRule } from './horizontal-rule/horizontal-rule';
export { formatHotkey } from './hotkeys/format-hotkey';
export { KeyboardShortcut } from './hotkeys/keyboard-shortcut';
export { useHotkeys } from './hotkeys/use-hotkeys';
export { IndexBadge, IndexKeysBadge } from './index-badge/index-badge';
export { InlineInfoLink } from './inline-info-link/inline-info-link';
export { InsightsChip } from './insights/insights-chip';
export { type InsightSignal, PerformanceSignals } from './insights/performance-signals';
export { SignalPopover } from './insights/signal-popover';
export { type FocusRingOptions, focusRing, useFocusRing } from './interaction/focus-ring';
export { isField } from './interaction/is-field';
export { onlyNewPresses } from './interaction/only-new-presses';
export { rafraf } from './interaction/rafraf';
export { useComplaintAfterPause } from './interaction/use-complaint-after-pause';
export { useDefaultAction } from './interaction/use-default-action';
export { useDOMRect } from './interaction/use-dom-rect';
export { useEffectOnChange } from './interaction/use-effect-on-change';
export { useFocusInPlace, useFocusOnChange } from './interaction/use-focus-in-place';
export { FocusState, useFocusState } from './interaction/use-focus-state';
export { useHoverState } from './interaction/use-hover-state';
export { useIsNear } from './interaction/use-is-near';
export { useKeptFocus } from './interaction/use-kept-focus';
export { InteractivePopover, type InteractivePopoverProps } from './interactive-popover/interactive-popover';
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
export { SignalHooksProvider } from './signal-hooks/signal-hooks';
export { type SortState, useSortControls } from './sort-controls/sort-controls';
export { useSortedItems } from './sort-controls/use-sorted-items';
export { RefreshIcon } from './spin-loader/refresh-icon';
export { CancelLoader, lateLoaderStyle, SpinLoader, SpinLoaderWithLabel } from './spin-loader/spin-loader';
export { TabNavBar } from './tab-nav-bar/tab-nav-bar';
export { Theme, ThemeProvider, useDarkMode, withDarkMode } from './theme/dark-mode';
export { drawnListStyles } from './theme/drawn-list';
export { RequiredURLSearchParamsProvider, urlWithUtmParams, useRequiredURLSearchParams } from './theme/maker-links';
export { tellOfUnreadable } from './toasts/tell-of-unreadable';
export { ToastArea } from './toasts/toast-area';
export { ToastBody } from './toasts/toast-body';
export { closeToast, openToast } from './toasts/toasts';
export { VirtualGrid, type VirtualGridCellProps, type VirtualGridProps } from './virtual-grid/virtual-grid';
export { useOverscan, useTextSearch } from './virtual-list/text-search';
export { VirtualList, type VirtualListProps, type VirtualListRef } from './virtual-list/virtual-list';
export { describeDialog, findWork, protectWork, WorkPlace } from './work/work';
export { WorkspaceContainer, type WorkspaceContainerProps } from './workspace-container/workspace-container';
export { type TabTheme, TabThemeProvider, useTabTheme } from './workspace-tabs/tab-theme';
export {
	getTabTitleId,
	type TabStripProps,
	WorkspaceTab,
	type WorkspaceTabProps,
} from './workspace-tabs/workspace-tab';
export { WorkspaceTabs } from './workspace-tabs/workspace-tabs';
export { ConfirmationModal } from './wrappers/confirmation-modal';
export { Icon } from './wrappers/icon';
export { Button, IconButton, Link } from './wrappers/links';
export { RadioBoxGroup } from './wrappers/radio-box-group';
export { TextInput } from './wrappers/text-input';
