/*
 * Shows the popover as a caller wires it: the open state is held outside, and the trigger spreads
 * what it is handed on a button and draws `children`, which is the popover itself, inside that
 * button.
 */
import { Body } from '@gannet/kit/page';
import { useState } from 'react';
import { Button } from '../wrappers/links';
import { InteractivePopover } from './interactive-popover';

export default {
	'Opened by a button': () => {
		const [open, setOpen] = useState(false);
		return (
			<div style={{ height: 140 }}>
				<InteractivePopover
					open={open}
					setOpen={setOpen}
					trigger={({ children, ...props }) => (
						<Button {...props}>
							Insight
							{children}
						</Button>
					)}
				>
					<Body style={{ width: 240, padding: '16px 40px 16px 16px' }}>This query reads every document.</Body>
				</InteractivePopover>
			</div>
		);
	},
};
