/*
 * Shows the toast cards in two ways from one table of examples, whose keys serve as the titles.
 * Cards draws every example at once in the page itself, and Stack offers a button for each that
 * pushes it into a live provider.
 */
import { Button } from '../button/button';
import { css } from '../foundation/style-instance';
import { Link } from '../typography/link';
import { InternalToast, type ToastRecord } from './toast';
import { ToastProvider, useToast } from './toast-provider';

/**
 * Replaces the card's fixed position, without which the examples would all lie over one another in
 * the corner.
 */
const inFlow = css({ position: 'relative', left: 0, bottom: 0, marginBottom: 8 });

const examples: Record<string, ToastRecord> = {
	note: { variant: 'note', description: 'With a description that is a little longer than the card is wide' },
	success: { variant: 'success', description: <Link href="#more">With a link</Link> },
	warning: { variant: 'warning' },
	important: { variant: 'important', dismissible: false },
	progress: { variant: 'progress', progress: 0.4, actionElement: <Button size="xsmall">Stop</Button> },
};

function PushButtons() {
	const { pushToast, clearStack } = useToast();
	return (
		<>
			{Object.entries(examples).map(([title, toast]) => (
				<Button key={title} onClick={() => pushToast({ title, ...toast })}>
					{title}
				</Button>
			))}
			<Button onClick={clearStack}>Clear</Button>
		</>
	);
}

export default {
	// The card runs no timer of its own; the timeout here only keeps the example that can't be
	// dismissed from logging a warning.
	Cards: () =>
		Object.entries(examples).map(([title, toast]) => (
			<InternalToast key={title} title={title} timeout={6000} {...toast} className={inFlow} />
		)),
	Stack: () => (
		<ToastProvider>
			<PushButtons />
		</ToastProvider>
	),
};
