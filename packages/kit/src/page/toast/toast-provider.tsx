import { createContext, type ReactNode, useContext, useState } from 'react';
import { useStateWithGetter } from '../foundation/value-hooks';
import { type ToastRecord, toastDefaults } from './toast';
import { type ToastMap, ToastStack } from './toast-stack';

interface ToastOperations {
	/** Adds a toast, or replaces the one with the same id, and answers the id. */
	pushToast: (toast: ToastRecord) => string;
	popToast: (id: string) => ToastRecord | undefined;
	updateToast: (id: string, changes: ToastRecord) => ToastRecord | undefined;
	getToast: (id: string) => ToastRecord | undefined;
	getStack: () => ToastMap | undefined;
	/** Removes all toasts without telling their owners. */
	clearStack: () => void;
}

const outsideProvider: ToastOperations = {
	pushToast: () => '',
	popToast: () => undefined,
	updateToast: () => undefined,
	getToast: () => undefined,
	getStack: () => undefined,
	clearStack() {},
};

const ToastContext = createContext<ToastOperations | undefined>(undefined);
ToastContext.displayName = 'ToastContext';

export function useToast(): ToastOperations {
	const operations = useContext(ToastContext);
	if (operations) return operations;
	console.warn('`useToast` hook must be used within a `ToastProvider` context');
	return outsideProvider;
}

function freeId(stack: ToastMap): string {
	const id = `toast-${String(Math.floor(Math.random() * 10_001)).padStart(4, '0')}`;
	return stack.has(id) ? freeId(stack) : id;
}

function makeOperations(getStack: () => ToastMap, setStack: (stack: ToastMap) => void): ToastOperations {
	return {
		pushToast({ id = freeId(getStack()), ...toast }) {
			setStack(new Map(getStack()).set(id, { ...toastDefaults, ...toast }));
			return id;
		},
		popToast(id) {
			const stack = new Map(getStack());
			const toast = stack.get(id);
			if (stack.delete(id)) setStack(stack);
			return toast;
		},
		updateToast(id, changes) {
			const toast = getStack().get(id);
			if (!toast) return undefined;
			const merged = { ...toast, ...changes };
			setStack(new Map(getStack()).set(id, merged));
			return merged;
		},
		getToast: id => getStack().get(id),
		getStack,
		clearStack: () => setStack(new Map()),
	};
}

const noToasts: ToastMap = new Map();

/** Shows toasts in the corner of the window; everything below it reaches them through `useToast`. */
export function ToastProvider({
	children,
	initialValue = noToasts,
	portalClassName,
}: {
	children?: ReactNode;
	/** These show without coming in. */
	initialValue?: ToastMap;
	portalClassName?: string;
}) {
	const [toasts, setToasts, getToasts] = useStateWithGetter(initialValue);
	const [operations] = useState(() => makeOperations(getToasts, setToasts));
	return (
		// A new record at each change draws those again who read the stack.
		<ToastContext value={{ ...operations }}>
			{children}
			<ToastStack toasts={toasts} popToast={operations.popToast} portalClassName={portalClassName} />
		</ToastContext>
	);
}
ToastProvider.displayName = 'ToastProvider';
