/*
 * Connects the questions asked through showConfirmation to a modal on the page. One component
 * subscribes to the current question, keeps it in state and passes the user's choice to its answer
 * function. The area around it mounts that component once and marks its subtree through a context,
 * so nested areas render just their children.
 */
import { css } from '@gannet/kit/page';
import { createContext, type ReactNode, useContext, useLayoutEffect, useState } from 'react';
import { onlyNewPresses } from '../interaction/only-new-presses';
import { ConfirmationModal } from '../wrappers/confirmation-modal';
import { type Confirmation, showConfirmationsWith } from './confirmations';

const hiddenStyle = css({ display: 'none' });

function CurrentConfirmation() {
	const [isOpen, setIsOpen] = useState(false);
	// The last question stays while the modal fades out.
	const [latest, setLatest] = useState<Confirmation>();
	// Subscribes once, on mount; what showConfirmationsWith returns serves as the cleanup.
	useLayoutEffect(
		() =>
			showConfirmationsWith(confirmation => {
				setIsOpen(confirmation !== undefined);
				if (confirmation) setLatest(confirmation);
			}),
		[],
	);
	if (!latest) return null;
	const { id, request, answer } = latest;
	// The id as key gives every question a fresh modal, so no state of the previous one carries
	// over. The request's own button props are spread last and win over the defaults, including
	// onClick and the hiding class.
	return (
		<ConfirmationModal
			key={id}
			open={isOpen}
			title={request.title ?? 'Are you sure?'}
			variant={request.variant}
			requiredInputText={request.requiredInputText}
			shouldClose={request.shouldClose}
			data-testid={request['data-testid'] ?? 'confirmation-modal'}
			confirmButtonProps={{
				className: request.hideConfirmButton ? hiddenStyle : undefined,
				children: request.buttonText,
				onClick: () => answer(true),
				...onlyNewPresses,
				...request.confirmButtonProps,
			}}
			cancelButtonProps={{
				className: request.hideCancelButton ? hiddenStyle : undefined,
				...request.cancelButtonProps,
			}}
			onCancel={() => answer(false)}
		>
			{request.description}
		</ConfirmationModal>
	);
}

const InsideAreaContext = createContext(false);

/** Shows the questions of `showConfirmation`. An area inside another one adds nothing. */
export function ConfirmationModalArea({ children }: { children?: ReactNode }) {
	if (useContext(InsideAreaContext)) return children;
	return (
		<InsideAreaContext value>
			{/* First, so that the children can ask as soon as they are mounted. */}
			<CurrentConfirmation />
			{children}
		</InsideAreaContext>
	);
}
