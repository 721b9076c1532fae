/*
 * Shows the popover beside the button that opens it. The example holds the open state, and closes
 * the popover itself once feedback is submitted.
 */
import { Button } from '@gannet/kit/page';
import { useRef, useState } from 'react';
import { FeedbackPopover } from './feedback-popover';

export default {
	'a button that asks': () => {
		const button = useRef<HTMLButtonElement>(null);
		const [open, setOpen] = useState(false);
		return (
			<>
				<Button ref={button} onClick={() => setOpen(true)}>
					Not helpful
				</Button>
				<FeedbackPopover
					label="What was wrong?"
					placeholder="Say it in a line"
					refEl={button}
					open={open}
					setOpen={setOpen}
					onSubmitFeedback={() => setOpen(false)}
				/>
			</>
		);
	},
};
