/*
 * Draws the line for a plain-language prompt and turns keys and clicks into calls of the
 * `AiPrompt` it is given. Text, status and errors live in that store; the components keep just
 * short-lived state of their own, such as a closed hint or an expired checkmark. The ID of the
 * last request serves as a key, so that state starts afresh with another answer. Unmounting the
 * open input cancels what is running, so hiding it by whatever condition also ends the request.
 */
import { useStoreState } from '@gannet/gannet-app-registry/page';
import {
	Banner,
	Button,
	css,
	cx,
	Icon,
	IconButton,
	PALGuideCue,
	palette,
	SpinLoader,
	spacing,
	useDarkMode,
} from '@gannet/gannet-components/page';
import { useIsAIFeatureEnabled, usePreference } from '@gannet/gannet-preferences-model/page';
import { type KeyboardEvent, type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { AiFeedbackControl } from './ai-feedback-control';
import type { AiPrompt } from './ai-prompt';

/**
 * Looked up by the error code. A code that has no entry gets `otherError`, while an error without
 * a code shows its own message.
 */
const errorTexts: Record<string, string> = {
	NOT_SUPPORTED:
		'Sorry, this version of Gannet is no longer suitable to generate queries. Please update to the latest version to access all the features.',
	USER_INPUT_TOO_LONG:
		'Looks like your input exceeds the allowed length. Please reduce it and submit your prompt again.',
	PROMPT_TOO_LONG:
		'Sorry, your request is too large. Please use a smaller prompt or try using this feature on a collection with smaller documents.',
	TOO_MANY_REQUESTS:
		'Sorry, we are receiving too many requests in a short period of time. Please wait a few minutes and try again.',
	GATEWAY_TIMEOUT:
		'It took too long to generate your query, please check your connection and try again. If the problem persists, contact our support team.',
};
const otherError =
	'Sorry, we were unable to generate the query, please try again. If the error persists, try changing your prompt.';

const { blue, gray } = palette;
const areaStyle = css({ display: 'grid', gap: spacing[200], marginBottom: spacing[200] });
const rowStyle = css({ display: 'flex', alignItems: 'flex-start', gap: spacing[200] });
/**
 * The textarea gives up its own border and outline, so the frame has to show the focus for it.
 */
const frameStyle = css({
	display: 'flex',
	flex: 1,
	minWidth: 0,
	alignItems: 'flex-start',
	border: '1px solid',
	borderRadius: 6,
	'&:focus-within': { borderColor: blue.base },
});
const frameColors = { light: css({ borderColor: gray.base }), dark: css({ borderColor: gray.base }) };
/**
 * `fieldSizing` lets the field grow with its text from one row up to 120 pixels; longer text
 * scrolls.
 */
const textStyle = css({
	flex: 1,
	minWidth: 0,
	fieldSizing: 'content',
	maxHeight: 120,
	padding: `${spacing[100]}px ${spacing[200]}px`,
	border: 'none',
	outline: 'none',
	resize: 'none',
	background: 'none',
	color: 'inherit',
	font: 'inherit',
});
const placeholderColors = {
	light: css({ '&::placeholder': { color: gray.dark1 } }),
	dark: css({ '&::placeholder': { color: gray.light1 } }),
};
const markStyle = css({ padding: spacing[100] });

interface AiPromptInputProps {
	prompt: AiPrompt;
	/**
	 * If left out, the default in `OpenInput` applies.
	 */
	placeholder?: string;
}

/** Where the user says in words what to find, while it is open. Goes, with what is being asked, once the user forbids it. */
export function AiPromptInput({ prompt, ...props }: AiPromptInputProps) {
	const isEnabled = useIsAIFeatureEnabled();
	const { isInputVisible } = useStoreState(prompt);
	// `OpenInput` is a component of its own so that its effect runs with each opening and closing:
	// it takes the focus on mounting and cleans up on unmounting.
	return isEnabled && isInputVisible && <OpenInput prompt={prompt} {...props} />;
}

function OpenInput({
	prompt,
	placeholder = 'Tell us what to find (e.g. movies from 2000) or paste a query in another language (SQL, Java, etc.)',
}: AiPromptInputProps) {
	const { text, status, errorMessage, errorCode, isEmpty, isAggregationGeneratedFromQuery, lastRequestId } =
		useStoreState(prompt);
	// Feedback is sent as a usage event, so it is asked for only if the user shares usage
	// statistics.
	const sendsUsage = usePreference('trackUsageStatistics');
	const theme = useDarkMode() ? 'dark' : 'light';
	const input = useRef<HTMLTextAreaElement>(null);
	const sparkle = useRef<HTMLButtonElement>(null);
	const isFetching = status === 'fetching';
	const didSucceed = status === 'success';

	useEffect(() => {
		// Held in a variable because the ref is already null when the cleanup runs on unmounting.
		// By then the element has left the document, which tells a real unmount from a trial.
		const element = input.current;
		element?.focus();
		return () => {
			if (element?.isConnected) return; // React only tries the effect out
			prompt.cancel();
			// Otherwise the hint about the generated aggregation would be open again at the next
			// mounting.
			prompt.forgetQuery();
		};
	}, [prompt]);
	const submit = () => {
		// The button is disabled without text, but the Enter key still gets here.
		if (!text) return;
		// Loaded on demand and not awaited, so the prompt goes out without waiting for it.
		void import('@gannet/gannet-intercom/page').then(({ intercomTrack }) => intercomTrack('submitted-nl-prompt'));
		void prompt.submit(text);
	};
	const pressKey = (event: KeyboardEvent) => {
		// With an input method, Enter confirms the characters being composed and must not send the
		// prompt.
		if (event.nativeEvent.isComposing) return;
		if (event.key === 'Enter' && !event.shiftKey) {
			// Keeps Enter from adding a line break; Shift+Enter still adds one.
			event.preventDefault();
			// Also works while a request runs: `AiPrompt.submit` aborts the old one first.
			submit();
		} else if (event.key === 'Escape') {
			event.preventDefault();
			// Escape works in two steps: the first press gives up the request, the next one closes
			// the input.
			if (isFetching) prompt.cancel();
			else prompt.hide();
		}
	};
	return (
		<div className={areaStyle} data-testid="ai-user-text-input-area">
			<div className={rowStyle}>
				<IconButton ref={sparkle} aria-label="Close AI Helper" title="Close AI Helper" onClick={() => prompt.hide()}>
					<Icon glyph="Sparkle" />
				</IconButton>
				<div className={cx(frameStyle, frameColors[theme])}>
					<textarea
						ref={input}
						className={cx(textStyle, placeholderColors[theme])}
						aria-label="Enter a plain text query that the AI will translate into VeltoDB query language."
						placeholder={placeholder}
						rows={1}
						spellCheck={false}
						value={text}
						onChange={({ target }) => prompt.changeText(target.value)}
						onKeyDown={pressKey}
						data-testid="ai-user-text-input"
					/>
					{isFetching ? (
						<span className={markStyle}>
							<SpinLoader />
						</span>
					) : (
						<SuccessMark key={lastRequestId} isShown={didSucceed}>
							{text && (
								<IconButton
									aria-label="Clear prompt"
									onClick={() => {
										prompt.changeText('');
										// The button vanishes together with the text, and the
										// focus would be lost with it.
										input.current?.focus();
									}}
								>
									<Icon glyph="X" />
								</IconButton>
							)}
						</SuccessMark>
					)}
				</div>
				<Button
					size="small"
					disabled={!text}
					rightGlyph={isFetching ? undefined : <Icon glyph="Return" />}
					onClick={isFetching ? () => prompt.cancel() : submit}
					data-testid="ai-generate-button"
				>
					{isFetching ? 'Cancel (esc)' : 'Generate'}
				</Button>
			</div>
			{didSucceed && sendsUsage && (
				<AiFeedbackControl
					key={lastRequestId}
					onSubmitFeedback={(feedback, comment) => prompt.sendFeedback(feedback, comment)}
				/>
			)}
			{errorMessage && (
				<Banner variant="danger">{errorCode ? (errorTexts[errorCode] ?? otherError) : errorMessage}</Banner>
			)}
			<AiGuideCue
				title="Aggregation generated"
				anchor={sparkle}
				isOpen={isAggregationGeneratedFromQuery}
				onClose={() => prompt.forgetQuery()}
			>
				Your query requires stages from VeltoDB's aggregation framework. Continue to work on it in our Aggregation
				Pipeline Builder
			</AiGuideCue>
			<EmptyResultCue key={`${lastRequestId} ${didSucceed}`} anchor={sparkle} isEmpty={didSucceed && isEmpty} />
		</div>
	);
}

/** Stands for a moment in the place of what belongs there. */
function SuccessMark({ isShown, children }: { isShown: boolean; children: ReactNode }) {
	// Read only on mounting, so the checkmark appears just when the component is mounted with a
	// success. That works because the spinner takes its place during a request, and because
	// another request ID changes its key.
	const [isOver, setIsOver] = useState(!isShown);
	useEffect(() => {
		// After 1.5 seconds the checkmark makes way for the children.
		const timer = setTimeout(() => setIsOver(true), 1500);
		return () => clearTimeout(timer);
	}, []);
	// Typing sets the status back to 'ready', and so ends the checkmark before its time.
	if (isOver || !isShown) return children;
	return (
		<span className={markStyle}>
			<Icon glyph="CheckmarkWithCircle" title="Generated" />
		</span>
	);
}

function EmptyResultCue({ isEmpty, anchor }: { isEmpty: boolean; anchor: RefObject<HTMLElement | null> }) {
	// Holds for one answer. The parent's key, such as 'a true' for a success with ID 'a', changes
	// with the next answer and brings a fresh, unclosed hint.
	const [isClosed, setIsClosed] = useState(false);
	return (
		<AiGuideCue
			title="No content generated"
			anchor={anchor}
			isOpen={isEmpty && !isClosed}
			onClose={() => setIsClosed(true)}
		>
			The query generated returns all of the documents in your collection. Consider adjusting and resubmitting your
			prompt to narrow down the results.
		</AiGuideCue>
	);
}

interface AiGuideCueProps {
	title: string;
	anchor: RefObject<HTMLElement | null>;
	isOpen: boolean;
	/**
	 * Handed over as `setOpen`, so a call of that closes the hint whatever its argument is.
	 */
	onClose: () => void;
	children: ReactNode;
}

/** Explains something at the sparkle. */
const AiGuideCue = ({ title, anchor, isOpen, onClose, children }: AiGuideCueProps) => (
	<PALGuideCue
		title={title}
		refEl={anchor}
		open={isOpen}
		setOpen={onClose}
		numberOfSteps={1}
		buttonText="Got it"
		tooltipAlign="bottom"
		tooltipJustify="start"
	>
		{children}
	</PALGuideCue>
);
