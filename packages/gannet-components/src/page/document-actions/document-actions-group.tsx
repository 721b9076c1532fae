import { css, cx, type GlyphName, spacing, Tooltip } from '@gannet/kit/page';
import { type FocusEvent, useEffect, useRef, useState } from 'react';
import type { InsightSignal } from '../insights/performance-signals';
import { SignalPopover } from '../insights/signal-popover';
import { Icon } from '../wrappers/icon';
import { Button } from '../wrappers/links';

const groupStyle = css({
	position: 'absolute',
	top: 12,
	display: 'flex',
	alignItems: 'center',
	gap: spacing[200],
	boxSizing: 'border-box',
	width: '100%',
	// The carets of the rows begin right of the first button.
	padding: `0 ${spacing[300]}px 0 ${spacing[200]}px`,
	pointerEvents: 'none',
	'& > *': { pointerEvents: 'auto' },
});
const spacerStyle = css({ flex: 1, '&&': { pointerEvents: 'none' } });
// Buttons that are out of sight keep their place in the order of the keyboard.
const hiddenStyle = css({ '& > [data-action-item]': { opacity: 0 } });
const expandIconStyle = css({ padding: '0 3px' });

/** Follows the pointer on the card around the group. */
function useIsCardHovered() {
	const group = useRef<HTMLDivElement>(null);
	const [isHovered, setIsHovered] = useState(false);
	useEffect(() => {
		const card = group.current?.parentElement;
		if (!card) return;
		const enter = () => setIsHovered(true);
		const leave = () => setIsHovered(false);
		// The card is asked at first: when it is drawn under the pointer, nothing enters it any more.
		setIsHovered(card.matches(':hover'));
		card.addEventListener('mouseenter', enter);
		card.addEventListener('mouseleave', leave);
		return () => {
			card.removeEventListener('mouseenter', enter);
			card.removeEventListener('mouseleave', leave);
		};
	}, []);
	return [group, isHovered] as const;
}

interface ActionButtonProps {
	glyph: GlyphName;
	label: string;
	/** Shown under the pointer in place of the label. */
	tooltip?: string;
	/** Shown in any case. */
	outcome?: string;
	isVisible: boolean;
	iconClassName?: string;
	'aria-pressed'?: boolean;
	'data-testid': string;
	onClick: () => void;
}

const ActionButton = ({
	glyph,
	label,
	tooltip = label,
	outcome,
	isVisible,
	iconClassName,
	...button
}: ActionButtonProps) => (
	<Tooltip
		justify="middle"
		enabled={isVisible || outcome !== undefined}
		open={outcome === undefined ? undefined : true}
		trigger={
			<div data-action-item>
				<Button
					{...button}
					size="xsmall"
					aria-label={label}
					rightGlyph={<Icon glyph={glyph} role="presentation" className={iconClassName} />}
				/>
			</div>
		}
	>
		{outcome ?? tooltip}
	</Tooltip>
);

/** Milliseconds that the outcome of copying is shown. */
const outcomeDuration = 1200;

function CopyButton({ isVisible, onCopy }: { isVisible: boolean; onCopy: () => void | Promise<void> }) {
	const [outcome, setOutcome] = useState<string>();
	useEffect(() => {
		if (!outcome) return;
		const timer = setTimeout(() => setOutcome(undefined), outcomeDuration);
		return () => clearTimeout(timer);
	}, [outcome]);

	async function copy() {
		try {
			await onCopy();
			setOutcome('Copied!');
		} catch {
			setOutcome("Couldn't copy");
		}
	}
	return (
		<ActionButton
			glyph="Copy"
			label="Copy document to clipboard"
			tooltip="Copy to clipboard"
			outcome={outcome}
			isVisible={isVisible}
			data-testid="copy-document-button"
			onClick={() => void copy()}
		/>
	);
}

interface DocumentActionsGroupProps {
	onEdit?: () => void;
	/** Gives a promise unless the text is on the clipboard at once: the user is told how it ended. */
	onCopy?: () => void | Promise<void>;
	onClone?: () => void;
	onRemove?: () => void;
	onExpand?: () => void;
	expanded?: boolean;
	/** Shows the buttons only while the pointer is on the card, or the keyboard on one of them. */
	onlyShowOnHover?: boolean;
	insights?: InsightSignal | InsightSignal[];
}

/** The buttons that lie over the top of a document's card. */
export function DocumentActionsGroup({
	onEdit,
	onCopy,
	onClone,
	onRemove,
	onExpand,
	expanded = false,
	onlyShowOnHover = true,
	insights,
}: DocumentActionsGroupProps) {
	const [group, isHovered] = useIsCardHovered();
	const [hasKeyboard, setHasKeyboard] = useState(false);
	const [isPopoverOpen, setIsPopoverOpen] = useState(false);
	const isVisible = isHovered || hasKeyboard || isPopoverOpen;
	return (
		// biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields.
		<div
			ref={group}
			role="group"
			aria-label="Document actions"
			className={cx(groupStyle, onlyShowOnHover && !isVisible && hiddenStyle)}
			onFocus={(event: FocusEvent) => setHasKeyboard(event.target.matches(':focus-visible'))}
			onBlur={() => setHasKeyboard(false)}
		>
			{onExpand && (
				<ActionButton
					glyph={expanded ? 'CaretDown' : 'CaretRight'}
					label={expanded ? 'Collapse all' : 'Expand all'}
					aria-pressed={expanded}
					iconClassName={expandIconStyle}
					isVisible={isVisible}
					data-testid="expand-document-button"
					onClick={onExpand}
				/>
			)}
			<span className={spacerStyle} />
			{insights && <SignalPopover signals={insights} onPopoverOpenChange={setIsPopoverOpen} />}
			{onEdit && (
				<ActionButton
					glyph="Edit"
					label="Edit document"
					isVisible={isVisible}
					data-testid="edit-document-button"
					onClick={onEdit}
				/>
			)}
			{onCopy && <CopyButton isVisible={isVisible} onCopy={onCopy} />}
			{onClone && (
				<ActionButton
					glyph="Clone"
					label="Clone document"
					isVisible={isVisible}
					data-testid="clone-document-button"
					onClick={onClone}
				/>
			)}
			{onRemove && (
				<ActionButton
					glyph="Trash"
					label="Remove document"
					isVisible={isVisible}
					data-testid="remove-document-button"
					onClick={onRemove}
				/>
			)}
		</div>
	);
}
