/*
 * Puts a folder button into the toolbar that opens a popover with the pipelines saved for the
 * current namespace. The button component holds only the open state, while the list inside takes
 * the namespace and the pipelines from the aggregations store and dispatches the load when it
 * mounts. Opening a pipeline closes the popover and then dispatches; deleting one dispatches
 * without touching the open state.
 */
import {
	Body,
	Button,
	css,
	Icon,
	IconButton,
	InteractivePopover,
	KeylineCard,
	spacing,
	useKeptFocus,
} from '@gannet/gannet-components/page';
import type { SavedPipeline } from '@gannet/my-queries-storage/page';
import { useEffect, useState } from 'react';
import { deletePipeline, loadPipelines, openPipeline } from '../../state/saved-pipelines';
import { aggregationsStore } from '../../state/store';

const { useDispatch, useSelector } = aggregationsStore;

const buttonStyle = css({ flex: 'none' });
const panelStyle = css({ display: 'grid', gap: spacing[300], width: 384, padding: spacing[400] });
const titleStyle = css({ paddingRight: spacing[800], overflowWrap: 'anywhere' });
const listStyle = css({
	display: 'grid',
	gap: spacing[200],
	maxHeight: 384,
	margin: 0,
	padding: 0,
	overflowY: 'auto',
	listStyle: 'none',
});
/**
 * The actions turn transparent, not hidden, while the card is neither hovered nor holds the focus.
 * They keep their room and can still be reached with Tab, which makes :focus-within match and
 * shows them.
 */
const cardStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: spacing[200],
	minHeight: 28,
	padding: spacing[200],
	'&:not(:hover, :focus-within) [data-actions]': { opacity: 0 },
});
/**
 * Without minWidth 0 the flex item would not shrink below its longest word, and a long name could
 * push the buttons out of the card.
 */
const nameStyle = css({ flex: 1, minWidth: 0, overflowWrap: 'anywhere' });
const actionsStyle = css({ display: 'flex', gap: spacing[100] });

/** Opens the list of pipelines that are kept for this collection. */
export function SavedPipelinesButton() {
	const [isOpen, setIsOpen] = useState(false);
	return (
		<InteractivePopover
			open={isOpen}
			setOpen={setIsOpen}
			// The questions that the list asks belong to it.
			containedElements={['[role=dialog]']}
			trigger={({ onClick, ref, children }) => (
				<Button
					ref={ref}
					className={buttonStyle}
					size="small"
					title="Saved Pipelines"
					aria-label="Open saved pipelines"
					aria-haspopup="dialog"
					aria-expanded={isOpen}
					leftGlyph={<Icon glyph="Folder" />}
					rightGlyph={<Icon glyph="CaretDown" />}
					onClick={onClick}
				>
					{children}
				</Button>
			)}
		>
			<SavedPipelines onOpen={() => setIsOpen(false)} />
		</InteractivePopover>
	);
}

function SavedPipelines({ onOpen }: { onOpen: () => void }) {
	const dispatch = useDispatch();
	const namespace = useSelector(state => state.namespace);
	// May be unset, hence the optional chaining below: the message about no pipelines needs a list
	// of length 0, so an unset list shows neither message nor rows.
	const pipelines = useSelector(state => state.saved.pipelines);
	const keptFocus = useKeptFocus<HTMLUListElement>({ hasRows: true });
	// Runs once per mount as long as dispatch stays the same. The void operator makes the effect
	// return undefined, since React would take another return value for a cleanup function.
	useEffect(() => void dispatch(loadPipelines()), [dispatch]);

	// The popover closes first and the dispatch is not awaited, so the list is gone however long
	// the opening takes.
	const open = (pipeline: SavedPipeline) => {
		onOpen();
		void dispatch(openPipeline(pipeline));
	};
	return (
		<div className={panelStyle} data-testid="saved-pipelines">
			<Body className={titleStyle}>
				Saved Pipelines in <b title={namespace}>{namespace}</b>
			</Body>
			{pipelines?.length === 0 && <Body>No saved pipelines found.</Body>}
			<ul {...keptFocus} className={listStyle}>
				{pipelines?.map(pipeline => (
					<li key={pipeline.id}>
						<KeylineCard className={cardStyle}>
							<Body className={nameStyle}>{pipeline.name}</Body>
							<div data-actions className={actionsStyle}>
								<Button size="xsmall" aria-label={`Open ${pipeline.name}`} onClick={() => open(pipeline)}>
									Open
								</Button>
								<IconButton
									aria-label="Delete"
									title="Delete"
									onClick={() => void dispatch(deletePipeline(pipeline.id))}
								>
									<Icon glyph="Trash" />
								</IconButton>
							</div>
						</KeylineCard>
					</li>
				))}
			</ul>
		</div>
	);
}
