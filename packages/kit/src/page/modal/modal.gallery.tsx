/*
 * Shows the modal in each of its sizes and close icon colours, with a button to open each example;
 * the lists are read from the modal's own constants, so an added value appears here by itself.
 */
import { useState } from 'react';
import { Button } from '../button/button';
import { Body, H3 } from '../typography/typography';
import { CloseIconColor, Footer, Modal, type ModalProps, ModalSize } from './modal';

function Opener({ name, ...props }: ModalProps & { name: string }) {
	// Passed after the spread props, so this state wins over theirs.
	const [open, setOpen] = useState(false);
	return (
		<>
			<Button onClick={() => setOpen(true)}>{name}</Button>{' '}
			<Modal {...props} open={open} setOpen={setOpen}>
				<H3>{name}</H3>
				<Body>Escape and the button in the corner close it.</Body>
				<Footer>
					<Button variant="primary" onClick={() => setOpen(false)}>
						First
					</Button>
					<Button>Second</Button>
				</Footer>
			</Modal>
		</>
	);
}

export default {
	sizes: () => Object.values(ModalSize).map(size => <Opener key={size} name={size} size={size} />),
	'close icon': () =>
		Object.values(CloseIconColor).map(color => <Opener key={color} name={color} closeIconColor={color} />),
};
