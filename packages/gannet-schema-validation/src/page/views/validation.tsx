/*
 * Lays out the validation sub-tab and picks what it shows from the store. Mounting dispatches a
 * fetch of the rules; `Content` then goes from the loading state to either the editor with the
 * sample documents or, without rules, to an offer to generate or add some. While rules are being
 * generated, a loader with a stop button replaces that offer. Errors of the generation and reasons
 * against editing stand above, independent of which of these is displayed.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Banner,
	Button,
	CancelLoader,
	css,
	EmptyContent,
	ErrorSummary,
	Link,
	LoadingState,
	RulesIcon,
	spacing,
	useKeptFocus,
	WarningSummary,
	WorkspaceContainer,
} from '@gannet/gannet-components/page';
import { type EditorHandle, goOnInEditor } from '@gannet/gannet-editor/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { FieldLimitBanner } from '@gannet/gannet-schema/page';
import { useEffect, useRef } from 'react';
import { generateValidationRules, stopRulesGeneration } from '../state/generation';
import { addRules, fetchValidation } from '../state/rules';
import { validationStore } from '../state/store';
import { RulesEditor } from './rules-editor';
import { SampleDocuments } from './sample-documents';
import { useIsEditable } from './use-is-editable';

const { useDispatch, useSelector } = validationStore;

/** The editor goes by its height. */
const scrollerStyle = css({ containerType: 'size', height: '100%', overflow: 'auto' });
const statesStyle = css({
	display: 'flex',
	flexDirection: 'column',
	gap: spacing[400],
	boxSizing: 'border-box',
	minHeight: '100%',
	padding: spacing[400],
});
/**
 * Auto margins centre an item in the free space of the flex column. There is such space because
 * `statesStyle` is at least as high as the scroller.
 */
const centredStyle = css({ margin: 'auto' });
const buttonsStyle = css({ display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: spacing[200] });

/** The whole sub-tab. */
export function Validation() {
	const dispatch = useDispatch();
	// These props go on the element that stays in place while `Content` swaps what is inside it.
	const focus = useKeptFocus<HTMLDivElement>();
	// The rules are fetched at each look: others may have changed them since.
	useEffect(() => void dispatch(fetchValidation()), [dispatch]);
	return (
		<WorkspaceContainer data-testid="gannet-schema-validation">
			{topRef => (
				<div className={scrollerStyle}>
					<div ref={topRef} />
					<div {...focus} className={statesStyle} data-testid="schema-validation-states">
						<GenerationError />
						<EditModeWarning />
						<Content />
					</div>
				</div>
			)}
		</WorkspaceContainer>
	);
}

function Content() {
	const dispatch = useDispatch();
	const isLoaded = useSelector(state => state.isLoaded);
	const error = useSelector(state => state.validation.error);
	const isZeroState = useSelector(state => state.isZeroState);
	const isGenerating = useSelector(state => state.rulesGeneration.isInProgress);
	// The ref lives here because `Content` stays mounted while the zero state gives way to the
	// editor. The button of the zero state passes on the ref itself, as no editor has filled it at
	// that moment.
	const editor = useRef<EditorHandle>(null);
	if (!isLoaded) {
		return (
			<LoadingState
				subject="the validation rules"
				progressText="Loading Validation"
				error={error?.message}
				onRetry={() => void dispatch(fetchValidation())}
			/>
		);
	}
	// Existing rules win over a running generation, so the loader below can only appear in the
	// zero state.
	if (!isZeroState) {
		return (
			<>
				<RulesEditor editor={editor} />
				<SampleDocuments />
			</>
		);
	}
	if (!isGenerating) return <ZeroState onAdd={() => goOnInEditor(editor)} />;
	return (
		<CancelLoader
			className={centredStyle}
			data-testid="generating-rules"
			progressText="Generating rules"
			cancelText="Stop"
			onCancel={() => dispatch(stopRulesGeneration())}
		/>
	);
}

function ZeroState({ onAdd }: { onAdd: () => void }) {
	const dispatch = useDispatch();
	// The preference decides on the text, on the button for generating and on the emphasis:
	// without that button, adding a rule becomes the primary action, so there is one primary
	// button either way.
	const canGenerate = usePreference('enableExportSchema');
	const disabled = !useIsEditable();
	return (
		<EmptyContent
			icon={RulesIcon}
			title="Create validation rules"
			subTitle={
				canGenerate
					? 'Generate rules via schema analysis from existing sample data or add them manually to enforce document structure during updates and inserts'
					: 'Create rules to enforce data structure of documents on updates and inserts.'
			}
			callToAction={
				<div className={buttonsStyle}>
					{canGenerate && (
						<Button
							variant="primary"
							size="small"
							disabled={disabled}
							data-testid="generate-rules-button"
							onClick={() => void dispatch(generateValidationRules())}
						>
							Generate rules
						</Button>
					)}
					<Button
						variant={canGenerate ? 'default' : 'primary'}
						size="small"
						disabled={disabled}
						data-testid="add-rule-button"
						onClick={() => {
							// The rules are added first, since `onAdd` goes on to an editor that
							// is rendered only when the store has left the zero state.
							dispatch(addRules());
							onAdd();
						}}
					>
						Add rule
					</Button>
				</div>
			}
			callToActionLink={
				<Link href={makerPage('/docs/manual/core/schema-validation/')} target="_blank">
					Learn more about validations
				</Link>
			}
		/>
	);
}

function EditModeWarning() {
	const mode = useSelector(state => state.editMode);
	// The first reason that applies wins: a time-series collection on an old server gets only the
	// time-series text. The last one needs a description as well as its flag; with an empty
	// description the chain is falsy and the check for old servers gets its turn.
	const warning =
		(mode.collectionTimeSeries && 'Schema validation for time-series collections is not supported.') ||
		(mode.collectionReadOnly && 'Schema validation for readonly views is not supported.') ||
		(mode.writeStateStoreReadOnly && mode.writeStateDescription);
	if (warning) return <WarningSummary warnings={warning} data-testid="collection-validation-warning" />;
	if (!mode.oldServerReadOnly) return;
	return (
		<Banner variant="warning" data-testid="old-server-read-only">
			Gannet no longer supports the visual rule builder for server versions below 3.2. To use the visual rule builder,
			please&nbsp;
			<Link href={makerPage('/docs/manual/release-notes/3.2-upgrade/')} target="_blank">
				upgrade to VeltoDB 3.2.
			</Link>
		</Banner>
	);
}

function GenerationError() {
	const dispatch = useDispatch();
	const error = useSelector(state => state.rulesGeneration.error);
	if (!error) return;
	// Shared by the three banners below. Closing one dispatches instead of hiding it locally, so
	// the error in the store alone decides whether a banner is there.
	const banner = {
		dismissible: true,
		onClose: () => dispatch({ type: 'schema-validation/rules-generation/generationErrorCleared' }),
	};
	// The two named kinds have their own banners, which aren't given the error's message. Every
	// other kind ends in the default, where that message is shown.
	switch (error.errorType) {
		case 'timeout':
			return (
				<WarningSummary
					{...banner}
					data-testid="rules-generation-timeout-message"
					warnings="Operation exceeded time limit. Please try increasing the maxTimeMS in Gannet Settings."
				/>
			);
		case 'highComplexity':
			return (
				<FieldLimitBanner
					{...banner}
					subject="rules generation"
					data-testid="rules-generation-complexity-abort-message"
				/>
			);
		default:
			return (
				<ErrorSummary
					{...banner}
					data-testid="rules-generation-error-message"
					errors={`Error occured during rules generation: ${error.errorMessage}`}
				/>
			);
	}
}
