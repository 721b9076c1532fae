/*
 * Fills a Modal with a graphic, a text and a column of actions. The graphic's style decides what
 * goes with it: a centred one may have a coloured shape behind it, a wide one gets a curve over
 * its lower edge. The theme is resolved once and picks the colours of all these parts. Whether the
 * dialog is open remains the caller's business; this component only reports what the user does.
 */
import { cloneElement, type MouseEventHandler, type ReactElement, type ReactNode } from 'react';
import { Button } from '../button/button';
import { palette } from '../foundation/palette';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { Modal, type ModalProps } from '../modal/modal';
import { textScales } from '../tokens/tokens';
import { Link } from '../typography/link';
import { Disclaimer, H3 } from '../typography/typography';

const { black, gray, purple, white } = palette;

/** Centred with room above, or as wide as the dialog with a curved lower edge. */
export const GraphicStyle = { Center: 'center', Fill: 'fill' } as const;
export type GraphicStyle = (typeof GraphicStyle)[keyof typeof GraphicStyle];

/** The corner that the shape behind a centred graphic grows from. */
export const BlobPosition = { TopLeft: 'top left', TopRight: 'top right' } as const;
export type BlobPosition = (typeof BlobPosition)[keyof typeof BlobPosition];

/**
 * The title is redefined to take any node, and the modal's setOpen gives way to the simpler
 * onClose.
 */
export interface MarketingModalProps extends Omit<ModalProps, 'title' | 'setOpen'> {
	title: ReactNode;
	/**
	 * It must be a single element that accepts a class, because it is cloned with one added.
	 */
	graphic: ReactElement<{ className?: string }>;
	graphicStyle?: GraphicStyle;
	showBlob?: boolean;
	blobPosition?: BlobPosition;
	buttonText: ReactNode;
	onButtonClick?: MouseEventHandler;
	linkText?: ReactNode;
	onLinkClick?: MouseEventHandler;
	/** The user has dismissed the dialog. */
	onClose?: () => void;
	/** Small print under the actions. */
	disclaimer?: ReactNode;
}

// The panel is a layer of its own, or the shape would end up behind its background.
const panelStyle = css({ width: 600, padding: 0, overflow: 'hidden', isolation: 'isolate' });
const graphicBoxStyle = css({ display: 'flex', alignItems: 'center', justifyContent: 'center' });
/**
 * The wide style is positioned so that the curve can be placed against this box.
 */
const graphicBoxStyles: Record<GraphicStyle, string> = {
	center: css({ padding: '48px 0 24px' }),
	fill: css({ position: 'relative', paddingBottom: 24 }),
};
/**
 * As a block the graphic leaves no gap for a text line beneath it, which would separate a wide one
 * from its curve.
 */
const graphicStyles: Record<GraphicStyle, string> = {
	center: css({ display: 'block' }),
	fill: css({ display: 'block', width: '100%' }),
};
/**
 * The offset equals the bottom padding of the wide graphic's box, which puts the curve right on
 * the picture's edge. Change both together.
 */
const curveStyle = css({ position: 'absolute', left: 0, bottom: 24 });
const curveColors: Record<Theme, string> = { light: css({ color: white }), dark: css({ color: black }) };

/**
 * The negative index moves the shape behind the graphic and the text, but no further than the
 * panel's own layer.
 */
const blobStyle = css({ position: 'absolute', zIndex: -1 });
const blobColors: Record<Theme, string> = {
	light: css({ color: purple.light3 }),
	dark: css({ color: gray.dark3 }),
};
const cornerBlob = {
	viewBox: '0 0 360 260',
	path: 'M0 0H352C368 58 330 96 272 108C214 120 206 168 158 206C110 244 44 266 0 246Z',
};
/**
 * Both corners use one drawing, mirrored for the right. At a width of 300 its 360 by 260 units
 * come out about 217 pixels high.
 */
const blobs: Record<BlobPosition, { viewBox: string; path: string; styles: string }> = {
	'top left': { ...cornerBlob, styles: css({ top: 0, left: 0, width: 300 }) },
	'top right': { ...cornerBlob, styles: css({ top: 0, right: 0, width: 300, transform: 'scaleX(-1)' }) },
};

const textStyle = css({
	...textScales.body1,
	maxWidth: 476,
	margin: '0 auto',
	padding: '0 20px 32px',
	textAlign: 'center',
});
const textColors: Record<Theme, string> = { light: css({ color: black }), dark: css({ color: gray.light1 }) };
const titleStyle = css({ marginBottom: 4 });
const actionsStyle = css({
	display: 'flex',
	flexDirection: 'column',
	alignItems: 'center',
	justifyContent: 'center',
	lineHeight: '24px',
	paddingBottom: 40,
});
const buttonStyle = css({ minWidth: 200 });
const linkStyle = css({ marginTop: 16 });
const disclaimerStyle = css({ padding: '32px 48px 0' });
const disclaimerColors: Record<Theme, string> = {
	light: css({ color: gray.dark1 }),
	dark: css({ color: gray.light1 }),
};

/**
 * The path is filled with the current text colour, so the theme's class is enough to paint it.
 */
function Blob({ position, theme }: { position: BlobPosition; theme: Theme }) {
	const { viewBox, path, styles } = blobs[position];
	return (
		<svg
			aria-hidden
			data-testid="svg-blob"
			viewBox={viewBox}
			fill="none"
			className={cx(blobStyle, blobColors[theme], styles)}
		>
			<path d={path} opacity={0.6} fill="currentColor" />
		</svg>
	);
}

/** Lets the text's ground cut into the lower edge of a wide graphic. */
const Curve = ({ theme }: { theme: Theme }) => (
	<svg aria-hidden viewBox="0 0 600 49" fill="none" className={cx(curveStyle, curveColors[theme])}>
		<path
			d="M329.065 48C439.779 45.2633 537.038 27.0233 600 3.86855e-06V49H0V0C62.9624 27.0233 160.221 45.2633 270.935 48H329.065Z"
			fill="currentColor"
		/>
	</svg>
);

/** A dialog that presents something: a picture, a few words and one thing to do about it. */
export function MarketingModal({
	title,
	graphic,
	graphicStyle = GraphicStyle.Center,
	showBlob = false,
	blobPosition = BlobPosition.TopLeft,
	buttonText,
	onButtonClick,
	linkText,
	onLinkClick,
	onClose,
	disclaimer,
	darkMode: ownDarkMode,
	contentClassName,
	children,
	...rest
}: MarketingModalProps) {
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	// Any call of setOpen is taken as a dismissal, whatever value comes with it. The main button
	// and the link do not close the dialog by themselves; their handlers have to see to that. The
	// graphic's own class is merged with the style's, as cloning would otherwise replace it. A
	// shape that was asked for is silently left out with a wide graphic, and the link and the
	// small print appear only when they are given.
	return (
		<Modal
			{...rest}
			darkMode={darkMode}
			setOpen={() => onClose?.()}
			contentClassName={cx(panelStyle, contentClassName)}
		>
			{showBlob && graphicStyle === 'center' && <Blob position={blobPosition} theme={theme} />}
			<div className={cx(graphicBoxStyle, graphicBoxStyles[graphicStyle])}>
				{cloneElement(graphic, { className: cx(graphic.props.className, graphicStyles[graphicStyle]) })}
				{graphicStyle === 'fill' && <Curve theme={theme} />}
			</div>
			<div className={cx(textStyle, textColors[theme])}>
				<H3 className={titleStyle}>{title}</H3>
				{children}
			</div>
			<div className={actionsStyle}>
				<Button variant="primary" className={buttonStyle} onClick={onButtonClick}>
					{buttonText}
				</Button>
				{linkText && (
					<Link as="button" type="button" className={linkStyle} onClick={onLinkClick}>
						{linkText}
					</Link>
				)}
				{disclaimer && <Disclaimer className={cx(disclaimerStyle, disclaimerColors[theme])}>{disclaimer}</Disclaimer>}
			</div>
		</Modal>
	);
}
MarketingModal.displayName = 'MarketingModal';
