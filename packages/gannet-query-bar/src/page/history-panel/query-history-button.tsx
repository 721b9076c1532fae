/*
 * Shows the button for the query history and the popover that it opens. Opening and closing both
 * pass through setOpen, which starts loading the stored queries before the panel appears. The
 * panel takes them from the store, not from here.
 */
import { Button, css, Icon, InteractivePopover } from '@gannet/gannet-components/page';
import { useConnectionInfoRef } from '@gannet/gannet-connections/page';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { useState } from 'react';
import { fetchQueryHistory } from '../history';
import { queryBarStore } from '../store';
import { QueryHistoryPanel } from './query-history-panel';

const buttonStyle = css({ flex: 'none' });

export function QueryHistoryButton() {
	const dispatch = queryBarStore.useDispatch();
	const connection = useConnectionInfoRef();
	const [isOpen, setIsOpen] = useState(false);
	// The connection is a ref, read only when the event is sent.
	useTrackOnChange(track => track(`Query History ${isOpen ? 'Opened' : 'Closed'}`, {}, connection.current), [isOpen]);

	const setOpen = (open: boolean) => {
		// The panel doesn't wait for this: it first shows the lists that the store already has. If
		// loading fails, nothing is dispatched and those lists stay.
		if (open) dispatch(fetchQueryHistory());
		setIsOpen(open);
	};
	return (
		<InteractivePopover
			open={isOpen}
			setOpen={setOpen}
			// The question before a favourite is deleted belongs to the history.
			containedElements={['[role=dialog]']}
			trigger={({ onClick, ref, children }) => (
				<Button
					ref={ref}
					className={buttonStyle}
					size="small"
					title="Query History"
					aria-label="Open query history"
					aria-haspopup="dialog"
					aria-expanded={isOpen}
					leftGlyph={<Icon glyph="Clock" />}
					rightGlyph={<Icon glyph="CaretDown" />}
					onClick={onClick}
				>
					{children}
				</Button>
			)}
		>
			<QueryHistoryPanel onClose={() => setOpen(false)} />
		</InteractivePopover>
	);
}
