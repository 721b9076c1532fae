/*
 * Draws the dialogs that ask where a saved item should be opened, all from the `openItem` slice.
 * The slice names a single dialog at a time, so no two of them are open together. Each choice goes
 * to the store at once, and "Run Query" passes nothing along: `runQuery` works with what the state
 * holds by then. A failure comes back as the slice's error, which the namespace dialog shows above
 * its buttons.
 */
import { useConnectionColorPalette } from '@gannet/connection-form/page';
import {
	Banner,
	Body,
	Checkbox,
	css,
	FormModal,
	InfoModal,
	Option,
	Radio,
	RadioGroup,
	Select,
	spacing,
} from '@gannet/gannet-components/page';
import { type OpenItemState, runQuery, selectConnection, selectDatabase } from '../state/open-item';
import { myQueriesStore } from '../state/store';

const { useDispatch, useSelector } = myQueriesStore;

/**
 * Takes several names because one component may serve more than one dialog. `isOpen` has the last
 * word, whatever name is still set.
 */
const useIsOpen = (...modals: OpenItemState['openedModal'][]) =>
	useSelector(({ openItem }) => openItem.isOpen && modals.includes(openItem.openedModal));

/**
 * All dialogs here close by the same action, whichever of them is open.
 */
const useClose = () => {
	const dispatch = useDispatch();
	return () => dispatch({ type: 'gannet-saved-aggregations-queries/closeModal' });
};

/** Nothing can be opened yet. */
export const NoActiveConnectionsModal = () => (
	<InfoModal
		open={useIsOpen('no-active-connections-modal')}
		title="Connect to a cluster"
		showCloseButton={false}
		onClose={useClose()}
	>
		<Banner variant="warning">It appears that you are not connected to a cluster. Establish a connection first.</Banner>
	</InfoModal>
);

const bodyStyle = css({ display: 'grid', gap: spacing[400] });

/** Several connections have the item's namespace. */
export function SelectConnectionModal() {
	// When several connections match, none is selected beforehand: the value is null, no radio is
	// checked, and the button stays disabled until the user picks one.
	const { selectedItem, connections, selectedConnection } = useSelector(state => state.openItem);
	// Picking a radio sends a plain action and not `selectConnection`, since the namespace is
	// already settled and no databases need to be listed.
	const dispatch = useDispatch();
	return (
		<FormModal
			open={useIsOpen('select-connection-modal')}
			isEdited={false}
			title="Select a Connection"
			submitButtonText="Run Query"
			submitDisabled={!selectedConnection}
			onSubmit={() => dispatch(runQuery())}
			onCancel={useClose()}
		>
			<div className={bodyStyle}>
				<Body>
					<SavedNamespace />
					<br />
					exists in multiple active connections. Please select which connection you’d like to
					<br />
					run the {selectedItem?.type} against.
				</Body>
				<RadioGroup
					aria-label="Connection"
					value={selectedConnection ?? ''}
					onChange={({ target }) =>
						dispatch({
							type: 'gannet-saved-aggregations-queries/connectionSelectedForPreSelectedNamespace',
							selectedConnection: target.value,
						})
					}
				>
					{connections.map(({ id, name }) => (
						<Radio key={id} value={id}>
							{name}
						</Radio>
					))}
				</RadioGroup>
			</div>
		</FormModal>
	);
}

/**
 * Columns are at least 144px wide and share the rest of the row equally. Without the select for
 * connections the other two grow to fill the space, and in a narrow dialog they wrap.
 */
const selectsStyle = css({
	display: 'grid',
	gridTemplateColumns: 'repeat(auto-fit, minmax(144px, 1fr))',
	gap: spacing[400],
});
const connectionStyle = css({ display: 'inline-flex', alignItems: 'center', gap: spacing[200] });
const colorStyle = css({ flex: 'none', width: 10, height: 10, borderRadius: '50%' });

/**
 * "initial" counts too: before a database is chosen there are no collections to offer, so that
 * select is disabled as it is during a fetch. Any other status enables it, even with an empty
 * list.
 */
const isLoading = (status: string) => status === 'initial' || status === 'fetching';

/** Lets the user choose a namespace, and a connection if there are several. */
export function OpenItemModal() {
	// `target` gathers the remaining fields, among them the lists of databases and collections
	// with their statuses. The handler of the checkbox has a `target` of its own, which is the
	// input element.
	const { openedModal, selectedItem, connections, updateItemNamespace, error, ...target } = useSelector(
		state => state.openItem,
	);
	const { selectedConnection, selectedDatabase, selectedCollection } = target;
	const dispatch = useDispatch();
	const { connectionColorToHex } = useConnectionColorPalette();
	// A single connection is selected beforehand by the state, so its select can be left out and
	// the button still becomes available.
	const hasSeveralConnections = connections.length > 1;
	// The selects build on one another: a connection brings its databases, a database its
	// collections, and a new choice further up clears those below. Hence the button needs all
	// three values. An empty string stands for null, so that the selects stay controlled.
	return (
		<FormModal
			open={useIsOpen('namespace-not-found-modal', 'select-connection-and-namespace-modal')}
			isEdited={false}
			title={hasSeveralConnections ? 'Select a Connection and Namespace' : 'Select a Namespace'}
			submitButtonText="Run Query"
			submitDisabled={!selectedConnection || !selectedDatabase || !selectedCollection}
			onSubmit={() => dispatch(runQuery())}
			onCancel={useClose()}
		>
			<div className={bodyStyle}>
				{openedModal === 'namespace-not-found-modal' && <NotFound />}
				<div className={selectsStyle}>
					{hasSeveralConnections && (
						<Select
							label="Connection"
							allowDeselect={false}
							value={selectedConnection ?? ''}
							onChange={id => dispatch(selectConnection(id))}
						>
							{connections.map(({ id, name, color }) => {
								// Without a colour there is no dot. The option has its name as a
								// label too, because its content is markup and not plain text.
								const backgroundColor = connectionColorToHex(color);
								return (
									<Option key={id} value={id} aria-label={name}>
										<span className={connectionStyle}>
											{backgroundColor && <span className={colorStyle} style={{ backgroundColor }} />}
											{name}
										</span>
									</Option>
								);
							})}
						</Select>
					)}
					<Select
						label="Database"
						allowDeselect={false}
						disabled={isLoading(target.databasesStatus)}
						value={selectedDatabase ?? ''}
						onChange={name => dispatch(selectDatabase(name))}
					>
						{target.databases.map(name => (
							<Option key={name} value={name}>
								{name}
							</Option>
						))}
					</Select>
					<Select
						label="Collection"
						allowDeselect={false}
						disabled={isLoading(target.collectionsStatus)}
						value={selectedCollection ?? ''}
						onChange={collection =>
							dispatch({ type: 'gannet-saved-aggregations-queries/collectionSelected', collection })
						}
					>
						{target.collections.map(name => (
							<Option key={name} value={name}>
								{name}
							</Option>
						))}
					</Select>
				</div>
				<Checkbox
					label={`Update this ${selectedItem?.type} with the newly selected namespace`}
					checked={updateItemNamespace}
					onChange={({ target }) =>
						dispatch({
							type: 'gannet-saved-aggregations-queries/updateNamespaceChecked',
							updateItemNamespace: target.checked,
						})
					}
				/>
				{error && <Banner variant="danger">{error}</Banner>}
			</div>
		</FormModal>
	);
}

/**
 * Stands above the selects only if the saved namespace was looked for and not found, not when the
 * dialog was opened to choose any target.
 */
function NotFound() {
	const type = useSelector(state => state.openItem.selectedItem?.type);
	const hasSeveralConnections = useSelector(state => state.openItem.connections.length > 1);
	// The no-break spaces tie a short word to the next one, so that a line doesn't end in "in" or
	// "to".
	return (
		<Body>
			<SavedNamespace />{' '}
			{hasSeveralConnections
				? `doesn’t exist in\u00a0any of the active connections. Please select another target to\u00a0open saved ${type}`
				: `doesn’t exist in\u00a0the current connection. Please select another namespace to\u00a0open saved ${type}.`}
		</Body>
	);
}

/** The beginning of a sentence about the item that is being opened. */
function SavedNamespace() {
	const item = useSelector(state => state.openItem.selectedItem);
	// Needed before the next line, as null can't be destructured.
	if (!item) return null;
	// Taken from the item and not from the selects, so the sentence goes on naming the saved place
	// while the user picks another.
	const { database, collection, type, name } = item;
	// Ends without a full stop or a space, because the callers continue with "exists in" or
	// "doesn’t exist in" and set the space themselves.
	return (
		<>
			The namespace{' '}
			<b>
				{database}.{collection}
			</b>{' '}
			for the saved {type} <b>{name}</b>
		</>
	);
}
