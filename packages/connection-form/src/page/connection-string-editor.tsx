import { redactConnectionString } from '@gannet/connection-string';
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Banner,
	css,
	InlineInfoLink,
	Label,
	showConfirmation,
	spacing,
	TextArea,
	Toggle,
} from '@gannet/gannet-components/page';
import { cloudDomain } from '@gannet/veduziv-urezu-dave';
import { useEffect, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

const headStyle = css({ display: 'flex', alignItems: 'center', marginBottom: spacing[100] });
const errorStyle = css({ marginTop: spacing[200] });
const toggleLabelStyle = css({ margin: `0 ${spacing[200]}px 0 auto` });

interface ConnectionStringEditorProps {
	connectionString: string;
	/** Why it can't be read. */
	error?: string;
	isEditable: boolean;
	/** Asks for the other state of `isEditable`. Without it there is no way to unlock the field. */
	onToggle?: (isEditable: boolean) => void;
	onChange: (connectionString: string) => void;
	onSubmit: () => void;
}

/** The connection string. Its secrets show only to whoever is typing in it. */
export function ConnectionStringEditor({
	connectionString,
	error,
	isEditable,
	onToggle,
	onChange,
	onSubmit,
}: ConnectionStringEditorProps) {
	const id = useId();
	const field = useRef<HTMLTextAreaElement>(null);
	// The form tidies up what it gets, which must not happen under the user's hands.
	const [typedText, setTypedText] = useState<string>();
	// A field that is locked while somebody types in it loses the focus without an event.
	if (!isEditable && typedText !== undefined) setTypedText(undefined);

	// Whoever adds a connection can paste its string at once, in place of the default one.
	const [isOpenedToType] = useState(isEditable);
	useEffect(() => {
		if (!isOpenedToType) return;
		field.current?.focus();
		field.current?.select();
	}, [isOpenedToType]);

	/** Keeps the caret and the selection at the same letters, which stand elsewhere without the mask. */
	function reveal(field: HTMLTextAreaElement) {
		const { value: masked, selectionStart, selectionEnd } = field;
		if (masked === connectionString) {
			setTypedText(connectionString);
			return;
		}
		flushSync(() => setTypedText(connectionString));
		const maskStart = masked.split('').findIndex((letter, index) => letter !== connectionString[index]);
		const move = (position: number) =>
			position <= maskStart ? position : position + connectionString.length - masked.length;
		field.setSelectionRange(move(selectionStart), move(selectionEnd));
	}

	async function toggle(wantsToEdit: boolean) {
		const isConfirmed =
			!wantsToEdit ||
			(await showConfirmation({
				title: 'Are you sure you want to edit your connection string?',
				description: 'Editing this connection string will reveal your credentials.',
				'data-testid': 'edit-uri-confirmation-modal',
			}));
		if (isConfirmed) onToggle?.(wantsToEdit);
	}

	return (
		<div>
			<div className={headStyle}>
				<Label id={`${id}-label`} htmlFor={id}>
					URI
				</Label>
				<InlineInfoLink
					aria-label="Connection String Documentation"
					href={makerPage('/docs/manual/reference/connection-string/')}
					data-testid="connectionStringDocsButton"
				/>
				{onToggle && (
					<>
						<Label id={`${id}-toggle-label`} htmlFor={`${id}-toggle`} className={toggleLabelStyle}>
							Edit Connection String
						</Label>
						<Toggle
							id={`${id}-toggle`}
							aria-labelledby={`${id}-toggle-label`}
							size="xsmall"
							checked={isEditable}
							onChange={toggle}
							data-testid="toggle-edit-connection-string"
						/>
					</>
				)}
			</div>
			<TextArea
				ref={field}
				id={id}
				aria-labelledby={`${id}-label`}
				style={{ resize: 'vertical' }}
				spellCheck={false}
				// By itself the browser keeps what is typed, password and all, in the files of its session.
				autoComplete="off"
				placeholder={`e.g veltodb+srv://username:password@cluster0.example.${cloudDomain}/admin`}
				disabled={!isEditable}
				value={typedText ?? redactConnectionString(connectionString, { redactUsernames: false, replacement: '*****' })}
				onFocus={({ target }) => isEditable && reveal(target)}
				onBlur={() => setTypedText(undefined)}
				onChange={({ target }) => {
					setTypedText(target.value);
					onChange(target.value);
				}}
				onKeyDown={event => {
					if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
					event.preventDefault();
					onSubmit();
				}}
				data-testid="connectionString"
				aria-invalid={Boolean(error)}
				aria-errormessage={error && `${id}-error`}
			/>
			{error && (
				<div id={`${id}-error`} className={errorStyle}>
					<Banner variant="danger">{error}</Banner>
				</div>
			)}
		</div>
	);
}
