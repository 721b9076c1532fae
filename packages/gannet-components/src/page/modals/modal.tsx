import {
	Body,
	css,
	cx,
	Modal as KitModal,
	type ModalProps as KitModalProps,
	ModalSize,
	spacing,
} from '@gannet/kit/page';
import { useRef } from 'react';
import { confirmClosingDialog } from '../confirmations/confirmations';
import { ErrorBoundary } from '../error-boundary/error-boundary';
import { useScrollbars } from '../global-styles/scrollbars';
import { withStackedStyles } from '../theme/stacking';
import { describeDialog, useProtectedWork } from '../work/work';

const StackedModal = withStackedStyles(KitModal);

const panelStyle = css({ width: 600, padding: 0, letterSpacing: 0, transform: 'none' });

const wholeHeight = { height: '100%', maxHeight: '100%' };
const fullScreenStyle = css({ '& > div': { ...wholeHeight, padding: `${spacing[600]}px ${spacing[800]}px` } });
const fullScreenPanelStyle = css({
	...wholeHeight,
	width: '100%',
	margin: 0,
	alignSelf: 'stretch',
	'& > div:first-of-type': wholeHeight,
});

/** The message that stands in place of a dialog's content begins below the close button. */
const failureStyle = css({ margin: `${spacing[1600]}px ${spacing[800]}px ${spacing[800]}px` });

export interface ModalProps extends KitModalProps {
	/**
	 * Whether something that was typed or chosen here would be lost. Then the user is asked before anything but the dialog's own
	 * buttons closes it: the Cancel button says what it does, but Escape may have been meant for something else.
	 */
	isEdited: boolean;
	/** Leaves only a margin of the window free. */
	fullScreen?: boolean;
}

/** A dialog as wide as all others, whatever its `size`; `contentClassName` can set another width. */
export function Modal({
	isEdited,
	fullScreen = false,
	shouldClose = () => true,
	className,
	contentClassName,
	children,
	...props
}: ModalProps) {
	const scrollbars = useScrollbars();
	const content = useRef<HTMLDivElement>(null);
	useProtectedWork(() => {
		if (!props.open || !isEdited) return false;
		const title = content.current?.querySelector('h1, h2, h3')?.textContent;
		return title ? describeDialog(title) : 'what you have written in a dialog';
	});
	const askToClose = async () => {
		if (await confirmClosingDialog()) props.setOpen?.(false);
	};
	return (
		<StackedModal
			{...props}
			size={ModalSize.Default}
			shouldClose={() => {
				if (!shouldClose()) return false;
				if (isEdited) void askToClose();
				return !isEdited;
			}}
			className={cx(scrollbars.className, fullScreen && fullScreenStyle, className)}
			contentClassName={cx(panelStyle, fullScreen && fullScreenPanelStyle, contentClassName)}
		>
			<Body as="div" ref={content}>
				{/* What fails while the dialog fades out is nothing to the user any more. */}
				<ErrorBoundary displayName="This dialog" className={failureStyle} fallback={props.open ? undefined : null}>
					{children}
				</ErrorBoundary>
			</Body>
		</StackedModal>
	);
}
