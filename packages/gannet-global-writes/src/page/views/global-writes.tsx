/*
 * Picks what the tab shows from the status in the store. `GlobalWrites` itself handles loading and
 * its failure, with a retry that dispatches `fetchAgain`; `drawStage` maps each later status to
 * one view. The views hold no status of their own: their buttons dispatch actions, and another
 * stage appears once the store has another status.
 */
import {
	Banner,
	Body,
	css,
	Link,
	LoadingState,
	spacing,
	useKeptFocus,
	WorkspaceContainer,
} from '@gannet/gannet-components/page';
import type { ReactNode } from 'react';
import { fetchAgain } from '../state/status';
import { type GlobalWritesState, globalWritesStore } from '../state/store';
import { cancelSharding } from '../state/user-actions';
import { ActionButton } from './action-button';
import { BannerWithButton } from './banner-with-button';
import { CreateShardKeyForm } from './create-shard-key-form';
import { docs } from './docs';
import { IncompleteShardingSetup, ShardKeyCorrect, ShardKeyInvalid, ShardKeyMismatch } from './shard-key-views';

const frameStyle = css({ flex: 1, minWidth: 0, height: '100%' });
/**
 * A plain `1fr` column would grow with its widest content, such as a long line of code. `minmax(0,
 * 1fr)` keeps it within the 700px.
 */
const columnStyle = css({
	display: 'grid',
	gridTemplateColumns: 'minmax(0, 1fr)',
	gap: spacing[400],
	maxWidth: 700,
	padding: spacing[400],
});

/** The whole sub-tab. It shows something else at each stage, and the focus stays in it. */
export function GlobalWrites() {
	// Takes the whole state on purpose, as the views need different parts of it. React Redux warns
	// in development about a selector that returns its input, hence the option that turns this
	// check off.
	const state = globalWritesStore.useSelector(state => state, { devModeChecks: { identityFunctionCheck: 'never' } });
	const dispatch = globalWritesStore.useDispatch();
	// Goes on the outer element, which stays mounted while the stages inside it are swapped.
	const keptFocus = useKeptFocus<HTMLDivElement>();
	return (
		<div {...keptFocus} className={frameStyle} data-status={state.status.toLowerCase()}>
			{state.status === 'NOT_READY' || state.status === 'LOADING_ERROR' ? (
				<LoadingState
					progressText="Loading …"
					error={state.status === 'LOADING_ERROR' ? state.loadingError : null}
					onRetry={() => void dispatch(fetchAgain())}
				/>
			) : (
				<WorkspaceContainer>
					<div className={columnStyle}>{drawStage(state)}</div>
				</WorkspaceContainer>
			)}
		</div>
	);
}

/**
 * Expects a state that is past loading: `GlobalWrites` draws `NOT_READY` and `LOADING_ERROR`
 * before it gets here, so they have no case. Each case narrows the type of `state`, which is what
 * lets the fields of that stage be passed on.
 */
function drawStage(state: GlobalWritesState): ReactNode {
	switch (state.status) {
		case 'UNSHARDED':
			return <Unsharded />;
		case 'SHARDING':
			return <Sharding />;
		case 'SHARDING_ERROR':
			return <ShardingError error={state.shardingError} />;
		case 'INCOMPLETE_SHARDING_SETUP':
			return <IncompleteShardingSetup {...state} />;
		case 'SHARD_KEY_INVALID':
			return <ShardKeyInvalid {...state} />;
		case 'SHARD_KEY_MISMATCH':
			return <ShardKeyMismatch {...state} />;
		case 'SHARD_KEY_CORRECT':
			return <ShardKeyCorrect {...state} />;
	}
}

const Unsharded = () => (
	<>
		<Banner variant="warning">
			<strong>
				To use Global Writes, this collection must be configured with a compound shard key made up of both a ‘location’
				field and an identifier field that you should provide.
			</strong>
			{'\u00a0'}See the instructions below for details.
		</Banner>
		<CreateShardKeyForm />
	</>
);

/**
 * Serves both a sharding that is under way and one that failed. It is disabled during any user
 * action, so it can't be pressed twice, nor while the form below the error is being submitted.
 */
function CancelButton() {
	const dispatch = globalWritesStore.useDispatch();
	const isBusy = globalWritesStore.useSelector(state => state.userActionInProgress !== undefined);
	return (
		<ActionButton
			action="cancelSharding"
			disabled={isBusy}
			onClick={() => void dispatch(cancelSharding())}
			data-testid="cancel-sharding-btn"
		>
			Cancel Request
		</ActionButton>
	);
}

const Sharding = () => (
	<>
		<BannerWithButton button={<CancelButton />}>
			<strong>Sharding your collection …</strong>
			{'\u00a0'}this should not take too long.
		</BannerWithButton>
		<Body>
			Once your collection is sharded, this tab will show instructions on document ‘location’ field formatting, and
			provide some common command examples.
		</Body>
		<div>
			<Link href={docs.globalClusters}>You can read more about Global Writes in our documentation.</Link>
		</div>
	</>
);

/**
 * The error is text from outside: its line breaks are kept, and long words such as namespaces may
 * break anywhere.
 */
const errorStyle = css({ marginTop: spacing[200], whiteSpace: 'pre-wrap', overflowWrap: 'anywhere' });

/**
 * Offers the form right below the error, so that another key can be entered without leaving this
 * view.
 */
const ShardingError = ({ error }: { error: string }) => (
	<>
		<BannerWithButton variant="danger" button={<CancelButton />}>
			There was an error sharding your collection. Please cancel the request, make any necessary changes to your
			collection, and try again.
			<div className={errorStyle}>{error}</div>
		</BannerWithButton>
		<CreateShardKeyForm />
	</>
);
