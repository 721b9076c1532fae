export * from './aliases';
export { Badge, type BadgeProps, BadgeVariant } from './badge/badge';
export { Banner, type BannerProps, BannerVariant } from './banner/banner';
export { Button, type ButtonProps, ButtonSize, ButtonVariant } from './button/button';
export { Card } from './card/card';
export { Checkbox, type CheckboxProps } from './checkbox/checkbox';
export { Chip, type ChipProps, type ChipTruncationLocation } from './chip/chip';
export { DismissButton } from './chip/dismiss-button';
export { InlineDefinition } from './chip/inline-definition';
export { Code, type CodeProps } from './code/code';
export { codePalette } from './code/code-palette';
export { Language } from './code/language';
export type { LanguageOption } from './code/language-switcher';
export { Syntax, type SyntaxProps } from './code/syntax';
export { Combobox, type ComboboxProps, ComboboxSize } from './combobox/combobox';
export { ComboboxOverflow, ComboboxSearchState } from './combobox/combobox-context';
export {
	ComboboxGroup,
	type ComboboxGroupProps,
	ComboboxOption,
	type ComboboxOptionProps,
} from './combobox/combobox-options';
export type { SelectionDiff } from './combobox/selection';
export {
	ConfirmationModal,
	type ConfirmationModalProps,
	ConfirmationModalVariant,
} from './confirmation-modal/confirmation-modal';
export {
	type DescendantEntry,
	DescendantsRegistryProvider,
	descendantAtIndex,
	descendantById,
	descendantIndexOf,
	makeDescendantsContext,
	useDescendantsList,
	useDescendantsRegistry,
	useRegisteredDescendant,
} from './descendants/descendants';
export { reportMissingAriaLabel } from './descendants/report-missing-aria-label';
export { Drawer, type DrawerProps } from './drawer/drawer';
export { DrawerLayout, type DrawerLayoutProps } from './drawer/drawer-layout';
export { DrawerDisplayMode } from './drawer/drawer-looks';
export { type DrawerToolbarItem, DrawerToolbarProvider, useDrawerToolbarContext } from './drawer/drawer-toolbar';
export { FormField, type FormFieldProps } from './form-field/form-field';
export { FormFieldState, useFormFieldContext } from './form-field/form-field-context';
export {
	FormFieldFeedback,
	type FormFieldFeedbackProps,
	formFieldDefaultMessages,
} from './form-field/form-field-feedback';
export { FormFieldInputWrapper, type FormFieldInputWrapperProps } from './form-field/form-field-input-wrapper';
export * from './foundation/elements';
export * from './foundation/events';
export * from './foundation/layout-hooks';
export * from './foundation/listener-hooks';
export { onceLogger } from './foundation/once-logger';
export { palette } from './foundation/palette';
export * from './foundation/polymorph';
export * from './foundation/popover-context';
export * from './foundation/provider';
export * from './foundation/ref-hooks';
export { registerRipple } from './foundation/ripple';
export * from './foundation/style-instance';
export { uniqueClassName } from './foundation/unique-class-name';
export * from './foundation/value-hooks';
export { VisuallyHidden } from './foundation/visually-hidden';
export { GuideCue, type GuideCueProps } from './guide-cue/guide-cue';
export {
	createGlyphComponent,
	type GlyphComponent,
	type GlyphProps,
	type GlyphSize,
	isGlyphElement,
} from './icon/create-glyph';
export { type GlyphName, glyphs } from './icon/glyphs';
export { createIconComponent, Icon } from './icon/icon';
export { IconButton, type IconButtonProps } from './icon-button/icon-button';
export { InfoSprinkle, type InfoSprinkleProps } from './info-sprinkle/info-sprinkle';
export {
	InputOption,
	InputOptionContent,
	type InputOptionContentProps,
	type InputOptionProps,
	inputOptionContentClassName,
	inputOptionDescriptionClassName,
	inputOptionGlyphClassName,
	inputOptionTitleClassName,
} from './input-option/input-option';
export {
	Logo,
	type LogoProps,
	SkyloftLogoLockup,
	SkyloftNavGraphic,
	VeltoDBLogo,
	VeltoDBLogoMark,
} from './logo/logo';
export { PlotwellLogoMark, type ProductMarkProps, SkyloftLogoMark, TidewayLogoMark } from './logo/product-mark';
export {
	BlobPosition,
	GraphicStyle,
	MarketingModal,
	type MarketingModalProps,
} from './marketing-modal/marketing-modal';
export { Menu, type MenuProps } from './menu/menu';
export { MenuStateContext } from './menu/menu-context';
export {
	FocusableMenuItem,
	MenuItem,
	type MenuItemProps,
	MenuSeparator,
} from './menu/menu-item';
export { SubMenu } from './menu/sub-menu';
export { type FocusTrapSettings, findWayBack, useFocusTrap } from './modal/focus-trap';
export { CloseIconColor, Footer, Modal, type ModalProps, ModalSize } from './modal/modal';
export { PipelineSize } from './pipeline/looks';
export { Pipeline, type PipelineProps } from './pipeline/pipeline';
export { Stage, type StageProps } from './pipeline/stage';
export { popoverRenderModeProps } from './popover/own-settings';
export { Align, Justify } from './popover/placement';
export { Popover, type PopoverProps, type ReferencePosition } from './popover/popover';
export { Portal, type PortalProps } from './popover/portal';
export { RadioBox, type RadioBoxProps, RadioBoxSize } from './radio-box-group/radio-box';
export { RadioBoxGroup, type RadioBoxGroupProps } from './radio-box-group/radio-box-group';
export { Radio, type RadioProps, type RadioSize } from './radio-group/radio';
export { RadioGroup, type RadioGroupProps } from './radio-group/radio-group';
export { SearchInput, type SearchInputProps } from './search-input/search-input';
export { SearchResult, type SearchResultProps } from './search-input/search-result';
export { SegmentedControl, type SegmentedControlProps } from './segmented-control/segmented-control';
export {
	SegmentedControlOption,
	type SegmentedControlOptionProps,
} from './segmented-control/segmented-control-option';
export {
	Option,
	OptionGroup,
	type OptionGroupProps,
	type OptionProps,
	Select,
	type SelectProps,
	SelectSize,
} from './select/select';
export { ParagraphSkeleton, Skeleton, type SkeletonProps, skeletonSizes } from './skeleton/skeleton';
export { skeletonLayouts } from './skeleton/skeleton-layouts';
export { SplitButton } from './split-button/split-button';
export { Cell, type CellProps } from './table/cell';
export { HeaderCell, type HeaderCellProps } from './table/header-cell';
export { ModelTable } from './table/model-table';
export { ExpandedContent, type ExpandedContentProps, Row, type RowProps } from './table/row';
export { HeaderRow, Table, TableBody, TableHead, type TableProps } from './table/table';
export {
	type PalisadeTable,
	type PalisadeTableOptions,
	type TableRecord,
	type TableVirtualizer,
	usePalisadeTable,
} from './table/use-palisade-table';
export { Tab, type TabProps, Tabs, type TabsProps } from './tabs/tabs';
export { TextArea, type TextAreaProps } from './text-input/text-area';
export { TextInput, type TextInputProps } from './text-input/text-input';
export type { ToastRecord } from './toast/toast';
export { ToastProvider, useToast } from './toast/toast-provider';
export { Toggle, type ToggleProps, toggleSizes } from './toggle/toggle';
export { overflowShadow } from './tokens/overflow-shadow';
export * from './tokens/tokens';
export { Toolbar, ToolbarIconButton, type ToolbarIconButtonProps, type ToolbarProps } from './toolbar/toolbar';
export {
	Tooltip,
	type TooltipProps,
	type TooltipTriggerProps,
	tooltipAlignments,
	tooltipOpenDelay,
	tooltipTriggerEvents,
} from './tooltip/tooltip';
export { InlineCode, InlineKeyCode } from './typography/inline-code';
export { Link, type LinkProps, linkAnchorClassName } from './typography/link';
export * from './typography/typography';
