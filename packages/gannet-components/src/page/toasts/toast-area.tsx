import { css, cx, ToastProvider, useToast } from '@gannet/kit/page';
import { createContext, type ReactNode, useContext, useEffect, useLayoutEffect } from 'react';
import { useStackedZIndex } from '../theme/stacking';
import { keepToastsOffFocus, liftedStyle } from './room-for-focus';
import { showToastsIn } from './toasts';
import { useToastLevel } from './use-toast-level';

const InsideAreaContext = createContext(false);

function ToastBridge({ onNews }: { onNews: () => void }) {
	const { pushToast, popToast } = useToast();
	useLayoutEffect(
		() =>
			showToastsIn({
				push(toast) {
					pushToast(toast);
					// Progress is told many times: it would cover a dialog again and again.
					if (toast.variant !== 'progress') onNews();
				},
				pop: popToast,
			}),
		[pushToast, popToast, onNews],
	);
	useEffect(keepToastsOffFocus, []);
	return null;
}

/** Shows the window's toasts, new ones above its dialogs. An area inside another one adds nothing. */
export function ToastArea({ children }: { children?: ReactNode }) {
	const dialogZIndex = useStackedZIndex()?.zIndex ?? 0;
	const { isBelow, rise } = useToastLevel();
	if (useContext(InsideAreaContext)) return children;
	return (
		<InsideAreaContext value>
			<ToastProvider portalClassName={cx(liftedStyle, css({ zIndex: isBelow ? dialogZIndex : dialogZIndex + 1 }))}>
				{/* First, so that the children can open toasts as soon as they are mounted. */}
				<ToastBridge onNews={rise} />
				{children}
			</ToastProvider>
		</InsideAreaContext>
	);
}
