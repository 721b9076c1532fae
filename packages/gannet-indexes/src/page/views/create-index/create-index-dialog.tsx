/*
 * Draws the dialog around the index draft in the store: a header, the fields, the options, a
 * possible error and the buttons. Visibility, error and fields live in the store, so opening and
 * closing are actions and the component keeps no state of its own. Two preferences decide between
 * the plain field lines and the guided form, which can also start from a query. Submitting, by
 * button or by keyboard, goes through the form's submit event to one thunk.
 */
import {
	Accordion,
	Banner,
	css,
	Modal,
	ModalBody,
	ModalFooter,
	ModalFooterButton,
	ModalHeader,
	Subtitle,
	spacing,
} from '@gannet/gannet-components/page';
import { PlacedNamespace, useConnectionInfoRef } from '@gannet/gannet-connections/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { ExperimentTestName, useFireExperimentViewed, useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { isIndexEdited, submitIndex } from '../../state/create-index';
import { indexesStore } from '../../state/store';
import { FieldLines } from './field-lines';
import { GuidanceHeader, GuidedFields } from './guidance';
import { OptionFields } from './option-fields';
import { useDialogTracking } from './use-dialog-tracking';

const bodyStyle = css({ display: 'grid', gap: spacing[400], alignContent: 'start', paddingTop: spacing[400] });
/** Beside an error the form is lower, so that the buttons stay in sight. */
const roomForErrorStyle = css({ maxHeight: 'calc(100vh - 400px)' });
const errorStyle = css({ margin: `${spacing[400]}px ${spacing[800]}px 0` });
const wideStyle = css({ width: 'min(800px, 100%)' });

/** Composes an index. Once it is submitted, the list tells what becomes of it. */
export function CreateIndexDialog() {
	const dispatch = indexesStore.useDispatch();
	const namespace = indexesStore.useSelector(state => state.namespace);
	const { isVisible, error } = indexesStore.useSelector(state => state.createIndex);
	// What must be ready depends on the flow. From a query it is a suggestion, and the field lines
	// aren't looked at; otherwise each line needs both a name and a type, so a single line without
	// a type keeps the button disabled.
	const canSubmit = indexesStore.useSelector(({ createIndex, guidance }) =>
		guidance.currentTab === 'QueryFlow'
			? guidance.indexSuggestions !== null
			: createIndex.fields.every(({ name, type }) => name && type),
	);
	const isEdited = indexesStore.useSelector(isIndexEdited);
	const flow = indexesStore.useSelector(state => state.guidance.currentTab);
	const isGuidanceEnabled = usePreference('enableIndexesGuidanceExp');
	// The hook stands left of && on purpose: on the right it would be skipped while guidance is
	// off, and React needs the same hooks in the same order on every render.
	const isGuided = usePreference('showIndexesGuidanceVariant') && isGuidanceEnabled;
	const track = useDialogTracking();
	const connection = useConnectionInfoRef();
	useTrackOnChange(
		track => {
			// The effect also runs when the dialog hides, and that change must not count as an
			// opening.
			if (!isVisible) return;
			track('Screen', { name: 'create_index_modal' }, connection.current);
			track('Index Create Opened', { skyloft_search: false }, connection.current);
		},
		[isVisible],
	);

	// Depends on the experiment being enabled and not on `isGuided`, so people who get the plain
	// form are counted as viewers too.
	useFireExperimentViewed({
		testName: ExperimentTestName.earlyJourneyIndexesGuidance,
		shouldFire: isVisible && isGuidanceEnabled,
	});

	// Shared by the modal's own closing and the Cancel button, which differ only in the event they
	// report.
	const close = (event: string) => {
		dispatch({ type: 'gannet-indexes/create-index/create-index-hidden' });
		track(event);
	};
	// The flow is reported only with the guided form: 'QueryFlow' becomes 'Start with Query'
	// there, while the plain form sends undefined. The thunk isn't awaited; an error reaches the
	// dialog through the `createIndex` slice.
	const submit = () => {
		const flowName = flow === 'QueryFlow' ? 'Start with Query' : 'Start with Index';
		track('Create Index Button Clicked', { flow: isGuided ? flowName : undefined });
		void dispatch(submitIndex());
	};
	return (
		<Modal
			open={isVisible}
			setOpen={() => close('Create Index Modal Closed')}
			isEdited={isEdited}
			contentClassName={isGuided ? wideStyle : undefined}
			initialFocus="input"
			data-testid="create-index-modal"
		>
			<form
				noValidate
				onSubmit={event => {
					// Without this the browser would submit the form itself and load the page
					// anew.
					event.preventDefault();
					submit();
				}}
			>
				{isGuided ? (
					<GuidanceHeader />
				) : (
					<ModalHeader title="Create Index" subtitle={<PlacedNamespace namespace={namespace} />} />
				)}
				<ModalBody className={error === null ? undefined : roomForErrorStyle}>
					<div className={bodyStyle}>
						{isGuided ? (
							<GuidedFields />
						) : (
							<>
								<Subtitle as="h2">Index fields</Subtitle>
								<FieldLines />
							</>
						)}
						<div>
							<Accordion text={isGuided ? 'Index Options' : 'Options'} onClickCapture={() => track('Options Clicked')}>
								<OptionFields />
							</Accordion>
						</div>
					</div>
				</ModalBody>
				{error !== null && (
					<Banner
						variant="danger"
						dismissible
						className={errorStyle}
						onClose={() => dispatch({ type: 'gannet-indexes/create-index/error-cleared' })}
					>
						{error}
					</Banner>
				)}
				<ModalFooter>
					<ModalFooterButton type="submit" variant="primary" disabled={!canSubmit}>
						Create Index
					</ModalFooterButton>
					<ModalFooterButton onClick={() => close('Cancel Button Clicked')}>Cancel</ModalFooterButton>
				</ModalFooter>
			</form>
		</Modal>
	);
}
