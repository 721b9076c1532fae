/*
 * Draws an icon button that runs an action and, if the result is a boolean, shows a check mark or
 * a cross in place of the icon for a second. A click awaits the action and puts the result into
 * one state object; an effect that watches this object hides the mark again.
 */
import type { EditorView } from '@codemirror/view';
import { Button, css, cx, Icon } from '@gannet/gannet-components/page';
import { type ComponentProps, isValidElement, type ReactElement, useEffect, useState } from 'react';

type GlyphName = ComponentProps<typeof Icon>['glyph'];

/** What a button of the editor's bar does. A boolean, also a later one, is shown as success or failure. */
type Action<Arguments extends unknown[]> = (...args: Arguments) => unknown;

export interface CustomEditorAction {
	icon: GlyphName | ReactElement;
	label: string;
	/**
	 * The button calls its own action without arguments, so whoever draws one for this has to pass
	 * the editor along.
	 */
	action: Action<[editor: EditorView]>;
}

/**
 * Both pictures lie on top of each other in this box, so they can fade into one another without
 * moving anything.
 */
const icons = css({ position: 'relative', display: 'block', width: 14, height: 14 });
const icon = css({
	position: 'absolute',
	inset: 0,
	opacity: 0,
	transition: 'opacity 0.2s linear',
	'& > *': { display: 'block' },
});
const shown = css({ opacity: 1 });
const compactButton = css({ '& > *': { paddingLeft: 3, paddingRight: 3 } });

/** Milliseconds that success or failure is shown. */
const outcomeDuration = 1000;

interface EditorActionButtonProps {
	icon: GlyphName | ReactElement;
	label: string;
	onAction: Action<[]>;
	compact?: boolean;
	className?: string;
	'data-testid'?: string;
}

export function EditorActionButton({
	icon: picture,
	label,
	onAction,
	compact = false,
	className,
	'data-testid': testId = `editor-action-${label}`,
}: EditorActionButtonProps) {
	const [outcome, setOutcome] = useState({ success: true, isShown: false });
	useEffect(() => {
		if (!outcome.isShown) return;
		// `success` is kept, so that a cross doesn't turn into a check mark while it fades out.
		const timer = setTimeout(() => setOutcome({ ...outcome, isShown: false }), outcomeDuration);
		// Each outcome is a new object, even an equal one, so a second result clears the running
		// timer and gets its full time.
		return () => clearTimeout(timer);
	}, [outcome]);

	async function act() {
		const result = await onAction();
		if (typeof result === 'boolean') setOutcome({ success: result, isShown: true });
	}

	return (
		<Button
			size="xsmall"
			aria-label={label}
			title={label}
			data-testid={testId}
			className={cx(compact && compactButton, className)}
			onClick={() => void act()}
		>
			<span className={icons}>
				<span className={cx(icon, !outcome.isShown && shown)}>
					{isValidElement(picture) ? (
						picture
					) : (
						<Icon glyph={picture as GlyphName} size="small" role="presentation" title={null} />
					)}
				</span>
				<span className={cx(icon, outcome.isShown && shown)}>
					<Icon glyph={outcome.success ? 'Checkmark' : 'X'} size="small" role="presentation" title={null} />
				</span>
			</span>
		</Button>
	);
}
