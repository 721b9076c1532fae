import type { ButtonProps, ConfirmationModalVariant } from '@gannet/kit/page';
import type { ReactNode } from 'react';

export interface ConfirmationRequest {
	title?: ReactNode;
	description?: ReactNode;
	/** Label of the Confirm button. */
	buttonText?: ReactNode;
	variant?: ConfirmationModalVariant;
	hideConfirmButton?: boolean;
	hideCancelButton?: boolean;
	/** These win over what the Confirm button has by itself. */
	confirmButtonProps?: ButtonProps;
	cancelButtonProps?: ButtonProps;
	/** What the user has to type before the question can be confirmed. */
	requiredInputText?: string;
	/** Has a say before Escape or the X closes the question. */
	shouldClose?: () => boolean;
	/** Takes the question back: the promise rejects with the signal's reason. */
	signal?: AbortSignal;
	'data-testid'?: string;
}

/** A question on the screen. */
export interface Confirmation {
	id: number;
	request: ConfirmationRequest;
	answer: (isConfirmed: boolean) => void;
}

type ShowConfirmation = (confirmation: Confirmation | undefined) => void;

let lastId = 0;
let current: Confirmation | undefined;
let show: ShowConfirmation | undefined;

/**
 * Asks the user, from anywhere. A question that comes while another one is shown takes its place and cancels it. When the user
 * has confirmed, the focus is back before the caller goes on, who may take away what has it.
 */
export function showConfirmation(request: ConfirmationRequest): Promise<boolean> {
	const { signal } = request;
	return new Promise((resolve, reject) => {
		signal?.throwIfAborted();
		if (!show) return;
		current?.answer(false);
		const close = () => {
			signal?.removeEventListener('abort', takeBack);
			// A key can still reach a question that has just been replaced.
			if (current !== confirmation) return;
			current = undefined;
			show?.(undefined);
		};
		const takeBack = () => {
			close();
			reject(signal?.reason);
		};
		const confirmation: Confirmation = {
			id: ++lastId,
			request,
			answer(isConfirmed) {
				close();
				if (isConfirmed) void untilDialogIsLeft().then(() => resolve(true));
				else resolve(false);
			},
		};
		signal?.addEventListener('abort', takeBack);
		current = confirmation;
		show(confirmation);
	});
}

/** Asks before a dialog takes along what was typed there. */
export const confirmClosingDialog = (): Promise<boolean> =>
	showConfirmation({
		title: 'Are you sure you want to close the dialog?',
		description: 'You will lose what you have written if you close it.',
		buttonText: 'Close dialog',
		variant: 'danger',
	});

/**
 * Waits until the dialog that was answered just now has given the focus back. Whoever changes what stands there does so
 * only then, or the focus would be lost.
 */
export async function untilDialogIsLeft(): Promise<void> {
	const dialog = document.activeElement?.closest('[role="dialog"]');
	while (!current && dialog?.contains(document.activeElement)) await new Promise(resolve => setTimeout(resolve));
}

/** Questions are drawn by the given function from now on; the returned one ends that and cancels an open question. */
export function showConfirmationsWith(newShow: ShowConfirmation): () => void {
	show = newShow;
	return () => {
		current?.answer(false);
		show = undefined;
	};
}
