import { css, cx, ToastProvider, useToast } from '@gannet/kit/page';
import { createContext, type ReactNode, useContext, useEffect, useLayoutEffect } from 'react';
import { useStackedZIndex } from '../theme/stacking';
import { keepToastsOffFocus, liftedStyle } from './room-for-focus';
import { showToastsIn } from './toasts';

const InsideAreaContext = createContext(false);

function ToastBridge() {
	const { pushToast, popToast } = useToast();
	useLayoutEffect(() => showToastsIn({ push: pushToast, pop: popToast }), [pushToast, popToast]);
	useEffect(keepToastsOffFocus, []);
	return null;
}

/** Shows the window's toasts, above its dialogs. An area inside another one adds nothing. */
export function ToastArea({ children }: { children?: ReactNode }) {
	const dialogZIndex = useStackedZIndex()?.zIndex ?? 0;
	if (useContext(InsideAreaContext)) return children;
	return (
		<InsideAreaContext value>
			<ToastProvider portalClassName={cx(liftedStyle, css({ zIndex: dialogZIndex + 1 }))}>
				{/* First, so that the children can open toasts as soon as they are mounted. */}
				<ToastBridge />
				{children}
			</ToastProvider>
		</InsideAreaContext>
	);
}
