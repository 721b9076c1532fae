/*
 * Lays out a toast's message in a row that it fills, with a link drawn as a button at the end if
 * there is something to do.
 */
import { Body, css } from '@gannet/kit/page';
import type { ReactNode } from 'react';
import { Link } from '../wrappers/links';

const rowStyle = css({ display: 'flex' });
const messageStyle = css({ flexGrow: 1 });
const actionStyle = css({
	alignSelf: 'center',
	margin: 0,
	padding: 0,
	border: 'none',
	background: 'none',
	textTransform: 'uppercase',
});

/** The description of a toast, with something to do about it. */
export function ToastBody({
	statusMessage,
	actionHandler,
	actionText,
}: {
	statusMessage: ReactNode;
	/**
	 * This alone decides whether the button is drawn; `actionText` gives its label and its test
	 * id, such as `toast-action-view`.
	 */
	actionHandler?: () => void;
	actionText?: string;
}) {
	return (
		<div className={rowStyle}>
			<Body className={messageStyle}>{statusMessage}</Body>
			{actionHandler && (
				<Link
					as="button"
					hideExternalIcon
					data-testid={`toast-action-${actionText ?? 'none'}`}
					onClick={actionHandler}
					className={actionStyle}
				>
					{actionText}
				</Link>
			)}
		</div>
	);
}
