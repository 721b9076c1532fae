/*
 * Draws a button for each entry of `toasts` inside a ToastArea, which shows what the buttons open.
 * Pressing one again opens the toast under the same id.
 */
import { Button } from '../wrappers/links';
import { ToastArea } from './toast-area';
import { ToastBody } from './toast-body';
import { closeToast, openToast, type ToastProperties } from './toasts';

/**
 * The key is both the button's label and the toast's id, so the handler that closes `With an
 * action` has to repeat its key exactly.
 */
const toasts: Record<string, ToastProperties> = {
	'Closes after 3 seconds': { title: 'Copied to clipboard.', variant: 'success', timeout: 3000 },
	'With an action': {
		title: 'Export completed',
		variant: 'success',
		description: (
			<ToastBody
				statusMessage="1,000 documents are in orders.json"
				actionText="show file"
				actionHandler={() => closeToast('With an action')}
			/>
		),
	},
	'Stays until it is closed': { title: 'The index could not be dropped', variant: 'warning' },
};

export default {
	Toasts: () => (
		<ToastArea>
			{Object.entries(toasts).map(([id, toast]) => (
				<Button key={id} onClick={() => openToast(id, toast)}>
					{id}
				</Button>
			))}
		</ToastArea>
	),
};
