/*
 * Lets the user pick a thumb and write a comment, which goes to the parent through
 * `onSubmitFeedback`. The control moves from 'asking' to 'thanking' to 'over' and has no way back,
 * so a parent that wants to ask again must mount it anew, for instance with another key.
 */
import { Body, css, FeedbackPopover, Icon, IconButton, palette, spacing } from '@gannet/gannet-components/page';
import { useEffect, useRef, useState } from 'react';

type Feedback = 'positive' | 'negative';

const rowStyle = css({ display: 'flex', gap: spacing[100], justifyContent: 'flex-end' });
const choices = {
	positive: {
		glyph: 'ThumbsUp',
		color: palette.green.dark1,
		placeholder: 'What do you like about the generated query?',
	},
	negative: {
		glyph: 'ThumbsDown',
		color: palette.red.base,
		placeholder: 'What could be better about the generated query?',
	},
} as const;

/** Takes one comment on an answer. */
export function AiFeedbackControl({
	onSubmitFeedback,
}: {
	onSubmitFeedback: (feedback: Feedback, text: string) => void;
}) {
	// Undefined while no thumb is picked; a value presses that thumb and opens the popover with
	// its placeholder.
	const [choice, setChoice] = useState<Feedback>();
	const [phase, setPhase] = useState<'asking' | 'thanking' | 'over'>('asking');
	const row = useRef<HTMLDivElement>(null);
	useEffect(() => {
		if (phase !== 'thanking') return;
		// The thanks stay for 2 seconds; the cleanup stops the timer if the control goes earlier.
		const timer = setTimeout(() => setPhase('over'), 2000);
		return () => clearTimeout(timer);
	}, [phase]);
	if (phase === 'over') return null;
	if (phase === 'thanking') {
		return (
			<Body role="status" className={rowStyle}>
				Success!
			</Body>
		);
	}
	return (
		<div ref={row} className={rowStyle}>
			{(['positive', 'negative'] as const).map(feedback => (
				<IconButton
					key={feedback}
					aria-label={`Submit ${feedback} feedback`}
					aria-pressed={choice === feedback}
					onClick={() => setChoice(feedback)}
				>
					<Icon glyph={choices[feedback].glyph} fill={choice === feedback ? choices[feedback].color : undefined} />
				</IconButton>
			))}
			{choice && (
				<FeedbackPopover
					open
					setOpen={() => setChoice(undefined)}
					refEl={row}
					label="Provide Feedback"
					placeholder={choices[choice].placeholder}
					onSubmitFeedback={text => {
						// Closes the popover even for an empty text, which leaves the phase at
						// 'asking', so the user can pick again.
						setChoice(undefined);
						if (!text) return;
						// `choice` still has the value of this render, although the state was
						// cleared above.
						onSubmitFeedback(choice, text);
						setPhase('thanking');
					}}
				/>
			)}
		</div>
	);
}
