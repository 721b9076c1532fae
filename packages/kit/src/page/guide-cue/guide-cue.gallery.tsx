/*
 * Shows the cue in its two forms, alone and as a tour of three steps, each opened by a button of
 * its own.
 */
import { useRef, useState } from 'react';
import { Button } from '../button/button';
import { GuideCue } from './guide-cue';

function Example({ name, steps }: { name: string; steps: number }) {
	const button = useRef<HTMLElement>(null);
	const [open, setOpen] = useState(false);
	const [step, setStep] = useState(1);
	// The cue has already closed itself when this is called, so the next step must open it again.
	// With three steps it goes 1, 2, 3; after the last the step returns to 1 and the cue stays
	// closed.
	const goOn = () => {
		if (step === steps) return setStep(1);
		setStep(step + 1);
		setOpen(true);
	};
	return (
		<>
			<Button ref={button} onClick={() => setOpen(true)}>
				{name}
			</Button>
			<GuideCue
				open={open}
				setOpen={setOpen}
				refEl={button}
				numberOfSteps={steps}
				currentStep={step}
				title="New: hints for slow queries"
				tooltipAlign="bottom"
				onPrimaryButtonClick={goOn}
			>
				They show up wherever an index would help.
			</GuideCue>{' '}
		</>
	);
}

export default {
	cues: () => (
		<div style={{ paddingInline: 160 }}>
			<Example name="alone" steps={1} />
			<Example name="tour" steps={3} />
		</div>
	),
};
