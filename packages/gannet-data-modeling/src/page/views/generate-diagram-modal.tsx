/*
 * Leads the user through the making of a diagram: its name, a connection, a database and the
 * collections. The wizard state in the store is the only source: `getScreen` turns it into the
 * texts, the body and the two actions of the current step, and the modal renders these in one
 * common frame. The inputs write each choice to the store, which gives a new screen and may enable
 * the button to go on. Both that button and Enter in a field take the same guarded path.
 */
import { getConnectionTitle } from '@gannet/connection-info';
import {
	Combobox,
	ComboboxOption,
	css,
	ErrorSummary,
	Modal,
	ModalBody,
	ModalFooter,
	ModalFooterButton,
	ModalHeader,
	SpinLoader,
	spacing,
	TextInput,
	useKeptFocus,
	WarningSummary,
} from '@gannet/gannet-components/page';
import { useConnectionsWithStatus } from '@gannet/gannet-connections/page';
import { type ReactNode, useEffect } from 'react';
import type { DataModelingAction } from '../state/actions';
import { type DataModelingThunk, dataModelingStore } from '../state/store';
import { confirmCollections, confirmConnection, confirmDatabase } from '../state/wizard';
import type { GenerateDiagramWizardState } from '../state/wizard-reducer';
import { CollectionPicker, SelectedCount } from './collection-picker';

/**
 * Describes one step as plain data, so that the modal needs no knowledge of the steps.
 */
interface Screen {
	title: string;
	description?: string;
	body: ReactNode;
	/** Stands beside the buttons. */
	footer?: ReactNode;
	/**
	 * Without a label of its own, a step gets "Next" here and "Back" for the other button.
	 */
	nextLabel?: string;
	/**
	 * Tells only whether the step has its input. Loading is kept apart in `isLoading`, and the
	 * modal combines the two.
	 */
	canContinue: boolean;
	isLoading?: boolean;
	/**
	 * Either a plain action or a thunk, as some steps must load something before the next one.
	 */
	next: DataModelingAction | DataModelingThunk<unknown>;
	backLabel?: string;
	back: DataModelingAction;
}

/** What the dialog shows in each of its steps. */
function getScreen(wizard: GenerateDiagramWizardState): Screen {
	const { step, diagramName, selectedConnectionId, selectedDatabase, selectedCollections } = wizard;
	// The list may be absent before it is loaded. It serves only to choose between the singular
	// and the plural description.
	const collections = wizard.databaseCollections ?? [];
	// There is no default case, so under strict null checks a new step without a screen is a type
	// error.
	switch (step) {
		case 'ENTER_NAME':
			// Nothing lies before this step, so going back cancels the wizard with the same action
			// as closing the modal.
			return {
				title: 'Name your diagram',
				body: (
					<form>
						<NameInput />
					</form>
				),
				canContinue: diagramName !== '',
				next: { type: 'data-modeling/generate-diagram-wizard/CONFIRM_NAME' },
				backLabel: 'Cancel',
				back: { type: 'data-modeling/generate-diagram-wizard/CANCEL_CREATE_NEW_DIAGRAM' },
			};
		// Choosing and the two loading steps after it share one screen, so the field stays in
		// place while the wizard waits. In CONNECTING, for example, `isLoading` is true: the
		// button shows a spinner and is disabled, while Back remains usable.
		case 'SELECT_CONNECTION':
		case 'CONNECTING':
		case 'LOADING_DATABASES':
			return {
				title: 'Select connection',
				body: (
					<form>
						<ConnectionInput />
					</form>
				),
				canContinue: selectedConnectionId !== null,
				isLoading: step !== 'SELECT_CONNECTION',
				next: confirmConnection(),
				back: { type: 'data-modeling/generate-diagram-wizard/CANCEL_CONFIRM_NAME' },
			};
		// Works as the connection step does: LOADING_COLLECTIONS keeps the database field on
		// screen and only adds the spinner.
		case 'SELECT_DATABASE':
		case 'LOADING_COLLECTIONS':
			return {
				title: 'Select database',
				body: (
					<form>
						<DatabaseInput />
					</form>
				),
				canContinue: selectedDatabase !== null,
				isLoading: step !== 'SELECT_DATABASE',
				next: confirmDatabase(),
				back: { type: 'data-modeling/generate-diagram-wizard/CANCEL_SELECTED_CONNECTION' },
			};
		// An absent selection and an empty one both keep Generate disabled.
		case 'SELECT_COLLECTIONS':
			return {
				title: `Select collections for ${selectedDatabase}`,
				description:
					collections.length === 1
						? 'This collection will be included in your generated diagram.'
						: 'These collections will be included in your generated diagram.',
				body: <CollectionPicker />,
				footer: <SelectedCount />,
				nextLabel: 'Generate',
				canContinue: Boolean(selectedCollections?.length),
				next: confirmCollections(),
				back: { type: 'data-modeling/generate-diagram-wizard/CANCEL_SELECTED_DATABASE' },
			};
	}
}

const errorStyle = css({ marginTop: spacing[400] });
const bodyStyle = css({ paddingTop: spacing[200] });
const noteStyle = css({ alignSelf: 'center', marginRight: 'auto' });

/** Asks what a new diagram is to be made from. */
export function GenerateDiagramModal() {
	const dispatch = dataModelingStore.useDispatch();
	const wizard = dataModelingStore.useSelector(state => state.generateDiagramWizard);
	const keptFocus = useKeptFocus<HTMLDivElement>();
	const { title, description, body, footer, next, back, ...screen } = getScreen(wizard);
	// Each step begins in its first field. The button that led here would be disabled, and say nothing of the step.
	useEffect(() => {
		// The title stands for the screen, so going from SELECT_CONNECTION to CONNECTING leaves
		// the focus alone. Nothing happens when the dialog has no content or the step has no
		// input.
		keptFocus.ref.current?.querySelector('input')?.focus();
	}, [title, keptFocus.ref]);
	const isEnabled = screen.canContinue && !screen.isLoading;
	// The cast is for the type checker alone, which is given a union of action and thunk. A thunk
	// still reaches the store as it is.
	const send = (action: Screen['next']) => void dispatch(action as DataModelingAction);
	// Enter isn't held back by a disabled button, so the check has to be repeated here.
	const goOn = () => isEnabled && send(next);
	const cancel = () => send({ type: 'data-modeling/generate-diagram-wizard/CANCEL_CREATE_NEW_DIAGRAM' });
	return (
		<Modal
			open={wizard.inProgress}
			setOpen={cancel}
			isEdited={wizard.diagramName !== ''}
			data-testid="new-diagram-modal"
		>
			<div
				{...keptFocus}
				// By Enter in a field
				onSubmit={event => {
					// The event bubbles up from the form in the body, whose single text field
					// submits without a submit button. Without this line the browser would send
					// the form and load the page anew.
					event.preventDefault();
					goOn();
				}}
			>
				<ModalHeader title={title} subtitle={description} />
				<ModalBody className={bodyStyle}>
					{body}
					{wizard.error && <ErrorSummary errors={wizard.error.message} className={errorStyle} />}
				</ModalBody>
				<ModalFooter>
					<ModalFooterButton
						variant="primary"
						disabled={!isEnabled}
						leftGlyph={screen.isLoading ? <SpinLoader /> : undefined}
						onClick={goOn}
					>
						{screen.nextLabel ?? 'Next'}
					</ModalFooterButton>
					<ModalFooterButton onClick={() => send(back)}>{screen.backLabel ?? 'Back'}</ModalFooterButton>
					{footer && <div className={noteStyle}>{footer}</div>}
				</ModalFooter>
			</div>
		</Modal>
	);
}

/**
 * The inputs read the wizard through this instead of props, so `getScreen` can create them without
 * calling hooks itself.
 */
const useWizard = () => dataModelingStore.useSelector(state => state.generateDiagramWizard);

function NameInput() {
	const dispatch = dataModelingStore.useDispatch();
	return (
		<TextInput
			label="New data model name"
			value={useWizard().diagramName}
			onChange={({ currentTarget }) =>
				dispatch({ type: 'data-modeling/generate-diagram-wizard/CHANGE_NAME', name: currentTarget.value })
			}
		/>
	);
}

/**
 * Without any connection the field is disabled and a warning tells why. An empty choice from the
 * combobox is not dispatched.
 */
function ConnectionInput() {
	const dispatch = dataModelingStore.useDispatch();
	const connections = useConnectionsWithStatus();
	const isActive = ({ connectionStatus }: (typeof connections)[number]) => connectionStatus === 'connected';
	// Connected ones come first, and each group keeps its order: A (disconnected), B (connected),
	// C (disconnected) becomes B, A, C.
	const sorted = [...connections.filter(isActive), ...connections.filter(connection => !isActive(connection))];
	return (
		<>
			<Combobox
				aria-label="Select connection"
				clearable={false}
				disabled={connections.length === 0}
				value={useWizard().selectedConnectionId}
				onChange={id => id && dispatch({ type: 'data-modeling/generate-diagram-wizard/SELECT_CONNECTION', id })}
			>
				{sorted.map(connection => (
					<ComboboxOption
						key={connection.connectionInfo.id}
						value={connection.connectionInfo.id}
						displayName={getConnectionTitle(connection.connectionInfo)}
						description={isActive(connection) ? 'Active' : undefined}
					/>
				))}
			</Combobox>
			{connections.length === 0 && (
				<WarningSummary
					className={errorStyle}
					warnings="You do not have any connections, create a new connection first"
				/>
			)}
		</>
	);
}

function DatabaseInput() {
	const dispatch = dataModelingStore.useDispatch();
	// The databases may not be loaded yet, in which case the combobox simply has no options.
	const { connectionDatabases, selectedDatabase } = useWizard();
	return (
		<Combobox
			aria-label="Select database"
			clearable={false}
			value={selectedDatabase}
			onChange={database =>
				database && dispatch({ type: 'data-modeling/generate-diagram-wizard/SELECT_DATABASE', database })
			}
		>
			{(connectionDatabases ?? []).map(name => (
				<ComboboxOption key={name} value={name} displayName={name} />
			))}
		</Combobox>
	);
}
