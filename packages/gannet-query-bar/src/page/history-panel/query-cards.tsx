/*
 * Renders the entries of the query history. QueryCard holds what recent and favourite queries
 * share: the layout, copying, and filling the query bar through applyFromHistory. RecentCard and
 * FavoriteCard wrap it and add their title, their actions and the telemetry. Deleting goes through
 * thunks of the history, which then load the list again, so a card goes when the store has the new
 * list.
 */
import { writeClipboard } from '@gannet/desktop-runtime/page';
import { useCanWrite } from '@gannet/gannet-app-stores/page';
import {
	Code,
	css,
	cx,
	ItemActionGroup,
	KeylineCard,
	Language,
	Overline,
	onlyNewPresses,
	showConfirmation,
	spacing,
	useFormattedDate,
} from '@gannet/gannet-components/page';
import { useConnectionTelemetry } from '@gannet/gannet-connections/page';
import { useTabState } from '@gannet/gannet-workspaces/page';
import { type FavoriteQuery, printForClipboard, printOptions, type RecentQuery } from '@gannet/my-queries-storage/page';
import type { ReactNode } from 'react';
import { applyFromHistory, deleteFavoriteQuery, deleteRecentQuery } from '../history';
import { queryBarStore } from '../store';
import { SaveQueryForm } from './save-query-form';

/**
 * The actions are made transparent, not removed, so that they can still be reached by keyboard;
 * focus within the card then shows them.
 */
const cardStyle = css({
	display: 'grid',
	gap: spacing[200],
	padding: spacing[300],
	cursor: 'pointer',
	'&:hover': { boxShadow: '0 4px 10px -4px rgb(0 0 0 / 30%)' },
	'&:not(:hover, :focus-within) [data-actions]': { opacity: 0 },
});
/**
 * Has to follow cardStyle in cx to replace its cursor. The title button inherits the result.
 */
const disabledStyle = css({ cursor: 'not-allowed' });
const headerStyle = css({ display: 'flex', alignItems: 'center', minHeight: 28 });
const titleStyle = css({
	flex: 1,
	padding: 0,
	border: 'none',
	background: 'none',
	color: 'inherit',
	font: 'inherit',
	fontWeight: 700,
	textAlign: 'left',
	cursor: 'inherit',
	overflowWrap: 'anywhere',
});
const propertyStyle = css({ display: 'grid', gap: spacing[100], minWidth: 0 });

/**
 * The keys are the source of the Action type, so a new action starts with its look here.
 */
const actionLooks = {
	open: { label: 'Open in Modal', icon: 'Edit' },
	favorite: { label: 'Favorite Query', icon: 'Favorite' },
	copy: { label: 'Copy Query to Clipboard', icon: 'Copy' },
	delete: { label: 'Delete Query from List', icon: 'Trash' },
} as const;
type Action = keyof typeof actionLooks;

interface QueryCardProps {
	query: RecentQuery;
	title: ReactNode;
	actions: readonly Action[];
	/**
	 * Gets 'favorite' and 'delete'; the card deals with 'copy' and 'open' itself.
	 */
	onAction: (action: Action) => void;
	/**
	 * Called just before the query is put into the query bar. Both wrappers use it for telemetry.
	 */
	onApply: () => void;
	/** A dialog opens in place of the history. */
	onClose: () => void;
	/** Stands in place of title and actions. */
	form?: ReactNode;
}

/** A click anywhere on the card fills the query bar; for the keyboard its title is a button. */
function QueryCard({ query, title, actions, onAction, onApply, onClose, form }: QueryCardProps) {
	const dispatch = queryBarStore.useDispatch();
	const canWrite = useCanWrite();
	const isUpdate = Boolean(query.update);
	// A stored update is applied at once, so without the right to write it can't be used, though
	// it can still be copied or deleted.
	const isDisabled = isUpdate && !canWrite;
	// The title button has no handler of its own: its click bubbles up to the card and gets here.
	// With a second handler on the button, the query would be applied twice.
	const apply = () => {
		// The title is merely marked with aria-disabled and keeps its focus and clicks, so the
		// refusal has to happen here.
		if (isDisabled) return;
		// After a plain query the history stays open, and the user can try another one.
		if (isUpdate) onClose();
		onApply();
		dispatch(applyFromHistory(query));
	};
	const act = (action: Action) => {
		// A failed copy isn't told: nobody waits for its outcome.
		if (action === 'copy') writeClipboard(printForClipboard(query)).catch(() => {});
		else if (action === 'open') apply();
		else onAction(action);
	};
	return (
		<li>
			<KeylineCard className={cx(cardStyle, isDisabled && disabledStyle)} onClick={apply}>
				{form || (
					<div className={headerStyle}>
						<button type="button" className={titleStyle} aria-disabled={isDisabled}>
							{title}
						</button>
						{/* When a card goes, the next one comes to stand in its place. */}
						<div data-actions {...onlyNewPresses}>
							<ItemActionGroup
								actions={(isUpdate && !isDisabled ? (['open', ...actions] as const) : actions).map(action => ({
									action,
									...actionLooks[action],
								}))}
								onAction={act}
							/>
						</div>
					</div>
				)}
				{Object.entries(printOptions(query)).map(([name, text]) => (
					<div key={name} className={propertyStyle}>
						<Overline>{name}</Overline>
						<Code language={Language.JavaScript} copyable={false}>
							{text}
						</Code>
					</div>
				))}
			</KeylineCard>
		</li>
	);
}

interface RecentCardProps {
	query: RecentQuery;
	/** Called when the query has become a favourite. */
	onSaved: () => void;
	onClose: () => void;
}

/** A query that the user ran. */
export function RecentCard({ query, onSaved, onClose }: RecentCardProps) {
	const dispatch = queryBarStore.useDispatch();
	const track = useConnectionTelemetry();
	/** The name that is being typed for a new favourite. It outlives Escape, which closes the whole history. */
	const [name, setName] = useTabState<string | undefined>(`favorite name ${query._id}`, undefined);
	// Undefined means that no name is being asked for, while an empty text means that the form is
	// open with nothing typed yet. Hence the comparison with undefined below; a test for truth
	// would hide the form at its start.
	const stopNaming = () => setName(undefined);
	return (
		<QueryCard
			query={query}
			title={useFormattedDate(query._lastExecuted.getTime())}
			actions={['favorite', 'copy', 'delete']}
			onAction={action => (action === 'favorite' ? setName('') : void dispatch(deleteRecentQuery(query._id)))}
			onApply={() => track('Query History Recent Used', { isUpdateQuery: !!query.update })}
			onClose={onClose}
			form={
				name !== undefined && (
					<SaveQueryForm
						query={query}
						name={name}
						onNameChange={setName}
						onSaved={() => {
							// The name is kept in the tab's state and not in this card, so it has
							// to be cleared here. Switching the list wouldn't do it, and the form
							// would be back if the card were shown again.
							stopNaming();
							onSaved();
						}}
						onCancel={stopNaming}
					/>
				)
			}
		/>
	);
}

/**
 * A query that the user saved under a name. Of its two actions the card handles 'copy', so
 * onAction can only mean 'delete' and askToDelete needs no argument. Unlike a recent query, a
 * favourite is deleted only after a confirmation.
 */
export function FavoriteCard({ query, onClose }: { query: FavoriteQuery; onClose: () => void }) {
	const dispatch = queryBarStore.useDispatch();
	const track = useConnectionTelemetry();
	const report = (event: string) => track(event, { id: query._id, screen: 'documents', isUpdateQuery: !!query.update });
	const askToDelete = async () => {
		const isConfirmed = await showConfirmation({
			title: `Are you sure you want to delete "${query._name}"?`,
			description: 'Deleting this query will remove it from your saved queries.',
			buttonText: 'Delete Query',
			variant: 'danger',
		});
		// The report comes after this, so a cancelled deletion isn't counted. It doesn't wait for
		// the storage, though, and is sent even if deleting then fails.
		if (!isConfirmed) return;
		report('Query History Favorite Removed');
		// The thunk catches its own errors and resolves to false, so there is no rejection to
		// handle.
		void dispatch(deleteFavoriteQuery(query._id));
	};
	return (
		<QueryCard
			query={query}
			title={query._name}
			actions={['copy', 'delete']}
			onAction={askToDelete}
			onApply={() => report('Query History Favorite Used')}
			onClose={onClose}
		/>
	);
}
