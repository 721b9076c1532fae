/*
 * Offers a button for each variant of the dialog, which opens it with sample texts. The variants
 * differ only in the props that are laid over the common ones.
 */
import { useState } from 'react';
import { Button } from '../button/button';
import { palette } from '../foundation/palette';
import { BlobPosition, MarketingModal, type MarketingModalProps } from './marketing-modal';

/**
 * The class has to be passed on, since the dialog styles its graphic through it. A wide picture
 * sets no width of its own and leaves that to the class.
 */
const Picture = ({ className, isWide }: { className?: string; isWide?: boolean }) => (
	<svg
		aria-hidden
		className={className}
		width={isWide ? undefined : 160}
		viewBox={isWide ? '0 0 600 240' : '0 0 160 120'}
	>
		<rect width="100%" height="100%" rx={isWide ? 0 : 12} fill={palette.green.dark1} />
	</svg>
);

/**
 * Each example keeps its own open state, and the main button closes the dialog just as dismissing
 * it does.
 */
function Example({ name, ...props }: Partial<MarketingModalProps> & { name: string }) {
	const [open, setOpen] = useState(false);
	const close = () => setOpen(false);
	return (
		<>
			<Button onClick={() => setOpen(true)}>{name}</Button>{' '}
			<MarketingModal
				open={open}
				title="Welcome"
				graphic={<Picture isWide={props.graphicStyle === 'fill'} />}
				buttonText="Start"
				onButtonClick={close}
				linkText="Read more about it"
				onClose={close}
				disclaimer="It can be changed in the settings at any time."
				{...props}
			>
				Build queries, look at documents and watch how your servers are doing.
			</MarketingModal>
		</>
	);
}

/**
 * The wide example asks for the shape as well, to show that it is left out there.
 */
export default {
	graphics: () => (
		<>
			<Example name="centred" />
			{Object.values(BlobPosition).map(position => (
				<Example key={position} name={`shape ${position}`} showBlob blobPosition={position} />
			))}
			<Example name="wide" graphicStyle="fill" showBlob />
		</>
	),
};
