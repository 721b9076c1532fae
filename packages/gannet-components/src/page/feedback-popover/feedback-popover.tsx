import { css, type GuideCueProps, GuideCue as PALGuideCue, spacing, TextArea, useDomListener } from '@gannet/kit/page';
import { type KeyboardEvent, type RefObject, useId, useState } from 'react';

interface FeedbackPopoverProps
	extends Omit<GuideCueProps, 'numberOfSteps' | 'currentStep' | 'title' | 'onPrimaryButtonClick' | 'refEl'> {
	/** Gets the text, or an empty one when the user closes the popover instead. */
	onSubmitFeedback: (text: string) => void;
	label: string;
	placeholder?: string;
	/** What the popover points at. */
	refEl: RefObject<HTMLElement | null>;
}

const tooltipStyle = css({ width: 4 * spacing[7], maxWidth: 'none' });

/** Asks for a line of free text. */
export function FeedbackPopover({
	onSubmitFeedback,
	label,
	placeholder,
	open,
	setOpen,
	refEl,
	...rest
}: FeedbackPopoverProps) {
	const [text, setText] = useState('');
	const popoverId = `feedback-popover-${useId()}`;
	const dismiss = () => {
		onSubmitFeedback('');
		setOpen(false);
	};
	useDomListener(
		'mousedown',
		({ target }) => {
			const isInside = (target as Element).closest?.('[data-popoverid]')?.getAttribute('data-popoverid') === popoverId;
			if (!isInside && !refEl.current?.contains(target as Node)) dismiss();
		},
		{ enabled: open, element: window },
	);
	const pressKey = (event: KeyboardEvent) => {
		if (event.key !== 'Escape') return;
		// The key ends here: the cue would take it for its button.
		event.stopPropagation();
		if (event.nativeEvent.isComposing) return; // the key ends an input method's text alone
		event.preventDefault();
		dismiss();
	};
	return (
		<PALGuideCue
			tooltipAlign="bottom"
			aria-label={label}
			data-popoverid={popoverId}
			{...rest}
			open={open}
			setOpen={setOpen}
			refEl={refEl}
			numberOfSteps={1}
			currentStep={1}
			buttonText="Submit"
			tooltipClassName={tooltipStyle}
			onPrimaryButtonClick={() => onSubmitFeedback(text)}
			onKeyDown={pressKey}
		>
			<TextArea
				label={label}
				placeholder={placeholder}
				data-testid="feedback-popover-textarea"
				value={text}
				onChange={event => setText(event.target.value)}
				onKeyDown={event => {
					if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
					event.preventDefault();
					onSubmitFeedback(text);
				}}
			/>
		</PALGuideCue>
	);
}
