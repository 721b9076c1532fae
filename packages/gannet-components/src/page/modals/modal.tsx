import {
	Body,
	css,
	cx,
	Modal as KitModal,
	type ModalProps as KitModalProps,
	ModalSize,
	spacing,
} from '@gannet/kit/page';
import { useScrollbars } from '../global-styles/scrollbars';
import { withStackedStyles } from '../theme/stacking';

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

export interface ModalProps extends KitModalProps {
	/** Leaves only a margin of the window free. */
	fullScreen?: boolean;
}

/** A dialog as wide as all others, whatever its `size`; `contentClassName` can set another width. */
export function Modal({ fullScreen = false, className, contentClassName, children, ...props }: ModalProps) {
	const scrollbars = useScrollbars();
	return (
		<StackedModal
			{...props}
			size={ModalSize.Default}
			className={cx(scrollbars.className, fullScreen && fullScreenStyle, className)}
			contentClassName={cx(panelStyle, fullScreen && fullScreenPanelStyle, contentClassName)}
		>
			<Body as="div">{children}</Body>
		</StackedModal>
	);
}
