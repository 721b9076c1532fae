/*
 * Lays out a toolbar row of two groups: naming, saving, creating and exporting come first, then
 * preview, editor mode, stage wizard and settings. The component reads what it shows from the
 * store and turns the events of its own controls into dispatched actions. Two conditions shape the
 * row: a set editViewName replaces the pipeline's name and the Create new button with a badge, and
 * syntax errors disable the export and both editor modes.
 */
import {
	Badge,
	Button,
	css,
	cx,
	Icon,
	IconButton,
	Label,
	SegmentedControl,
	SegmentedControlOption,
	spacing,
	Toggle,
	useFocusOnChange,
	WorkspaceContainer,
} from '@gannet/gannet-components/page';
import { usePipelineStorage } from '@gannet/my-queries-storage/page';
import { useId, useRef } from 'react';
import { toggleAutoPreview } from '../../state/options';
import { changePipelineMode, hasSyntaxErrors, type PipelineMode } from '../../state/pipeline-mode';
import { exportToLanguage } from '../../state/results';
import { createNewPipeline } from '../../state/saved-pipelines';
import { toggleSidePanel } from '../../state/side-panel';
import { aggregationsStore } from '../../state/store';
import { workspaceId } from '../workspace-id';
import { cutTextStyle, PipelineName, restOfRowStyle } from './pipeline-name';
import { SaveMenu } from './save-menu';

const { useDispatch, useSelector } = aggregationsStore;

/**
 * When the two groups no longer fit side by side, the second wraps onto a line of its own. Each
 * group can wrap its controls as well.
 */
const rowStyle = css({ display: 'flex', flexWrap: 'wrap', justifyContent: 'space-between', gap: spacing[200] });
const groupStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: spacing[200], minWidth: 0 });
/**
 * Takes the free room of the line, which leaves the second group at the far end.
 */
const firstGroupStyle = css({ flex: '1 1 auto' });
const badgeStyle = css({ display: 'block' });
/** The texts of buttons go where there is room for their glyphs only. */
const hiddenWhenNarrowStyle = css({
	[`@container ${WorkspaceContainer.toolbarContainerQueryName} (width < 900px)`]: { display: 'none' },
});

/** How the pipeline is edited. */
export function SettingsRow() {
	const dispatch = useDispatch();
	// Set while the pipeline behind a view is being modified. SaveMenu and the export button are
	// rendered either way; only the name, Create new and the badge depend on it.
	const editViewName = useSelector(state => state.editViewName);
	const autoPreview = useSelector(state => state.options.autoPreview);
	// One of the values of the two segments below, builder-ui or as-text. The wizard button is
	// disabled for as-text.
	const mode = useSelector(state => state.pipelineMode);
	// Disables both segments, the selected one included, so the mode can't be switched here while
	// there are errors.
	const hasErrors = useSelector(hasSyntaxErrors);
	const isSidePanelOpen = useSelector(state => state.isSidePanelOpen);
	// The hook gives undefined where there is no pipeline storage. That removes the name from the
	// row, but not SaveMenu, which is rendered without this check.
	const canSave = usePipelineStorage() !== undefined;
	// Links the Preview label to the toggle through htmlFor and id. A generated id stays unique
	// even if the row is rendered twice.
	const previewId = useId();
	const wizardButton = useRef<HTMLButtonElement>(null);
	// Pairs the open state of the side panel with a callback that focuses the wizard button, the
	// control that toggles this panel. The optional chaining covers a call while the button is not
	// mounted.
	useFocusOnChange(isSidePanelOpen, () => wizardButton.current?.focus());
	return (
		<div className={rowStyle}>
			<div className={cx(groupStyle, firstGroupStyle)}>
				{!editViewName && canSave && <PipelineName />}
				<SaveMenu />
				{!editViewName && (
					<Button
						size="xsmall"
						variant="primary"
						leftGlyph={<Icon glyph="Plus" />}
						onClick={() => void dispatch(createNewPipeline())}
					>
						Create new
					</Button>
				)}
				<Button
					size="xsmall"
					variant="primaryOutline"
					title="Export to language"
					aria-label="Export to language"
					leftGlyph={<Icon glyph="Code" />}
					disabled={hasErrors}
					onClick={() => dispatch(exportToLanguage())}
					data-testid="pipeline-toolbar-export-button"
				>
					<span className={hiddenWhenNarrowStyle}>Export to language</span>
				</Button>
				{editViewName && (
					<Badge variant="blue" title={editViewName} className={cx(badgeStyle, restOfRowStyle, cutTextStyle)}>
						Modifying pipeline backing "{editViewName}"
					</Badge>
				)}
			</div>
			<div className={groupStyle}>
				<Toggle
					id={previewId}
					size="xsmall"
					aria-label="Toggle Auto Preview"
					checked={autoPreview}
					onChange={checked => dispatch(toggleAutoPreview(checked))}
				/>
				<Label htmlFor={previewId}>Preview</Label>
				<SegmentedControl
					aria-label="Pipeline editor"
					aria-controls={workspaceId}
					size="xsmall"
					value={mode}
					onChange={value => void dispatch(changePipelineMode(value as PipelineMode))}
				>
					<SegmentedControlOption
						value="builder-ui"
						aria-label="Stages"
						disabled={hasErrors}
						glyph={<Icon glyph="CurlyBraces" />}
					>
						<span className={hiddenWhenNarrowStyle}>Stages</span>
					</SegmentedControlOption>
					<SegmentedControlOption value="as-text" aria-label="Text" disabled={hasErrors} glyph={<Icon glyph="Code" />}>
						<span className={hiddenWhenNarrowStyle}>Text</span>
					</SegmentedControlOption>
				</SegmentedControl>
				<Button
					ref={wizardButton}
					size="xsmall"
					title="Toggle Stage Wizard"
					aria-label="Toggle Stage Wizard"
					aria-pressed={isSidePanelOpen}
					leftGlyph={<Icon glyph="Wizard" />}
					disabled={mode === 'as-text'}
					onClick={() => dispatch(toggleSidePanel())}
				>
					<span className={hiddenWhenNarrowStyle}>Wizard</span>
				</Button>
				<IconButton
					aria-label="More Settings"
					title="More Settings"
					onClick={() => dispatch({ type: 'aggregations/settings/TOGGLE_IS_EXPANDED' })}
				>
					<Icon glyph="Settings" />
				</IconButton>
			</div>
		</div>
	);
}
