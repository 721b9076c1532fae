/*
 * Shows errors or warnings in a banner, with an optional button beside the text. The two exported
 * components only choose the variant; `Summary` turns a single string or an array into an array,
 * and the number of messages decides the form. One is plain text, two are a numbered list, and
 * from three on the first is shown while the full list waits in a tooltip.
 */
import { Banner, type BannerProps, BannerVariant, css, cx, spacing } from '@gannet/kit/page';
import { Button } from '../wrappers/links';
import { InlineDefinition } from './inline-definition';

type Messages = string | string[];

interface SummaryProps extends Pick<BannerProps, 'className' | 'dismissible' | 'onClose' | 'role'> {
	/** The action is offered when both are given. */
	onAction?: () => void;
	actionText?: string;
	'data-testid'?: string;
}

const bannerStyle = css({ boxSizing: 'border-box', width: '100%', wordBreak: 'break-word' });
const rowStyle = css({ display: 'flex', justifyContent: 'space-between', gap: spacing[200] });
const actionStyle = css({ flexShrink: 0, marginLeft: 'auto' });
/**
 * The global reset takes the marks off lists, so the numbers are asked for again; `inside` keeps
 * them within a list that has no padding.
 */
const listStyle = css({ margin: 0, padding: 0, listStyle: 'decimal inside' });

const NumberedList = ({ messages }: { messages: string[] }) => (
	<ol className={listStyle}>
		{messages.map((message, index) => (
			<li key={String(index)}>{message}</li>
		))}
	</ol>
);

function MessageList({ messages }: { messages: string[] }) {
	const [first, ...others] = messages;
	// An empty array ends here too: `first` is undefined then, and the banner appears without a
	// message.
	if (others.length === 0) return first;
	if (others.length === 1) return <NumberedList messages={messages} />;
	// Three messages starting with "Name is missing." give "Name is missing, and other 2
	// problems." The final full stop is cut so that the sentence can go on; the tooltip repeats
	// the first message too.
	return (
		<>
			{first.replace(/\.$/, '')}, and other {others.length} problems.{' '}
			<InlineDefinition
				definition={<NumberedList messages={messages} />}
				tooltipProps={{ align: 'top', justify: 'start' }}
			>
				View all
			</InlineDefinition>
		</>
	);
}

function Summary({
	messages,
	className,
	onAction,
	actionText,
	...bannerProps
}: SummaryProps & { messages: Messages; variant: BannerVariant }) {
	return (
		<Banner {...bannerProps} className={cx(bannerStyle, className)}>
			<div className={rowStyle}>
				<div>
					<MessageList messages={[messages].flat()} />
				</div>
				{onAction && actionText && (
					<Button size="xsmall" data-testid="banner-action" onClick={onAction} className={actionStyle}>
						{actionText}
					</Button>
				)}
			</div>
		</Banner>
	);
}

export const ErrorSummary = ({ errors, ...props }: SummaryProps & { errors: Messages }) => (
	<Summary {...props} messages={errors} variant={BannerVariant.Danger} />
);

export const WarningSummary = ({ warnings, ...props }: SummaryProps & { warnings: Messages }) => (
	<Summary {...props} messages={warnings} variant={BannerVariant.Warning} />
);
