import { type MouseEvent, type ReactNode, useId, useState } from 'react';
import { Button, type ButtonProps, ButtonVariant } from '../button/button';
import { palette } from '../foundation/palette';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { Footer, Modal, type ModalProps } from '../modal/modal';
import { TextInput } from '../text-input/text-input';
import { textScales } from '../tokens/tokens';
import { H3 } from '../typography/typography';

const { gray, red } = palette;

/** The looks of the Confirm button. */
export const ConfirmationModalVariant = { Default: ButtonVariant.Primary, Danger: ButtonVariant.Danger } as const;
export type ConfirmationModalVariant = (typeof ConfirmationModalVariant)[keyof typeof ConfirmationModalVariant];

export interface ConfirmationModalProps extends Omit<ModalProps, 'title'> {
	title?: ReactNode;
	variant?: ConfirmationModalVariant;
	/** What the user has to type before the action can be confirmed. */
	requiredInputText?: string;
	/** Label of the Confirm button. */
	buttonText?: ReactNode;
	submitDisabled?: boolean;
	onConfirm?: () => void;
	/** Called for the Cancel button and for every other way to close the modal. */
	onCancel?: () => void;
	confirmButtonProps?: ButtonProps;
	cancelButtonProps?: ButtonProps;
}

const cancelId = 'pal-confirmation_modal-footer-cancel_button';

const panelStyle = css({ width: 600, padding: 0, letterSpacing: 0 });
// A very low or much enlarged window needs its height for the question.
const lowWindow = '@media (max-height: 400px)';
const contentStyle = css({ ...textScales.body1, padding: '40px 36px 0', [lowWindow]: { paddingTop: 16 } });
const dangerContentStyle = css({ paddingLeft: 78 });
const darkContentStyle = css({ color: gray.light1 });
const titleStyle = css({ lineHeight: '32px', marginBottom: 10 });
const fieldStyle = css({ width: 300, marginTop: 14, label: { marginBottom: 3, whiteSpace: 'pre-wrap' } });
const footerStyle = css({
	'& > *': { margin: '0 2px' },
	'& > *:first-of-type': { marginLeft: 5 },
	'& > *:last-of-type': { marginRight: 5 },
});

const markStyle = css({
	position: 'absolute',
	left: 36,
	top: 40,
	[lowWindow]: { top: 16 },
	width: 32,
	height: 32,
	borderRadius: '50%',
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'center',
});
const markColors: Record<Theme, { background: string; glyph: string }> = {
	light: { background: red.light3, glyph: red.base },
	dark: { background: red.dark2, glyph: red.light3 },
};

function DangerMark({ theme }: { theme: Theme }) {
	const { background, glyph } = markColors[theme];
	return (
		<div className={markStyle} style={{ backgroundColor: background }}>
			<Icon glyph="Warning" role="presentation" fill={glyph} style={{ marginTop: -3 }} />
		</div>
	);
}

/** Asks before one action is done. */
export function ConfirmationModal({
	title,
	children,
	variant = ConfirmationModalVariant.Default,
	requiredInputText: requiredText,
	buttonText,
	submitDisabled,
	onConfirm,
	onCancel,
	darkMode: ownDarkMode,
	confirmButtonProps = {},
	cancelButtonProps = {},
	...modalProps
}: ConfirmationModalProps) {
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const formId = useId();
	const isDanger = variant === ConfirmationModalVariant.Danger;
	// Line breaks count as blanks: nobody can type one into the field.
	const requiredInputText = requiredText?.replace(/[\r\n]/g, ' ');

	// A modal that is shown again starts with an empty field, so what was typed before counts no more.
	const { open } = modalProps;
	const [isConfirmed, setIsConfirmed] = useState(!requiredInputText);
	const [question, setQuestion] = useState({ open, requiredInputText });
	const reset = () => setIsConfirmed(!requiredInputText);
	if (question.open !== open || question.requiredInputText !== requiredInputText) {
		setQuestion({ open, requiredInputText });
		reset();
	}

	const confirm = (event: MouseEvent<HTMLElement>) => {
		if (onConfirm) onConfirm();
		else confirmButtonProps.onClick?.(event);
		reset();
	};
	const clickCancel = cancelButtonProps.onClick as ((event?: MouseEvent<HTMLElement>) => void) | undefined;
	const cancel = (event?: MouseEvent<HTMLElement>) => {
		if (onCancel) onCancel();
		else clickCancel?.(event);
		reset();
	};

	return (
		<Modal
			// Cancel has the focus: a key that is still held down must not confirm what can't be undone.
			initialFocus={isDanger && !requiredInputText ? `[data-testid=${cancelId}]` : undefined}
			{...modalProps}
			darkMode={darkMode}
			setOpen={() => cancel()}
			contentClassName={cx(panelStyle, modalProps.contentClassName)}
		>
			<div className={cx(contentStyle, isDanger && dangerContentStyle, darkMode && darkContentStyle)}>
				{isDanger && <DangerMark theme={theme} />}
				<H3 as="h1" className={titleStyle} data-testid="pal-confirmation_modal-title">
					{title}
				</H3>
				{children}
				{requiredInputText && (
					<form id={formId} onSubmit={event => event.preventDefault()}>
						<TextInput
							key={requiredInputText}
							label={`Type "${requiredInputText}" to confirm your action`}
							data-testid="pal-confirmation_modal-confirmation_input"
							className={fieldStyle}
							autoFocus
							onChange={event => setIsConfirmed(event.target.value === requiredInputText)}
						/>
					</form>
				)}
			</div>
			<Footer className={footerStyle}>
				<Button
					// Enter in the field clicks the form's button.
					{...(requiredInputText && { type: 'submit', form: formId })}
					{...confirmButtonProps}
					data-testid="pal-confirmation_modal-footer-confirm_button"
					disabled={!isConfirmed || (submitDisabled ?? confirmButtonProps.disabled)}
					variant={variant}
					onClick={confirm}
				>
					{buttonText || confirmButtonProps.children || 'Confirm'}
				</Button>
				<Button {...cancelButtonProps} data-testid={cancelId} onClick={cancel}>
					Cancel
				</Button>
			</Footer>
		</Modal>
	);
}
ConfirmationModal.displayName = 'ConfirmationModal';
