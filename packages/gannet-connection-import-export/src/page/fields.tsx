/*
 * Holds what the export and import dialogs have in common: their props, the test for saved
 * connections, the look of the list, a file picker and a passphrase field. Both fields keep no
 * value of their own: the dialog passes it in and gets changes through onChange.
 */
import { css, FilePickerDialog, FormFieldContainer, Icon, spacing, TextInput } from '@gannet/gannet-components/page';
import type { ConnectionItem } from '@gannet/gannet-connections/page';
import { useCallback, useEffect, useRef } from 'react';

export interface TransferDialogProps {
	trackingProps: Record<string, unknown>;
	onClose: () => void;
}

/** The others have never been saved. */
export const isSaved = ({ isBeingCreated, isAutoconnectInfo }: ConnectionItem) => !isBeingCreated && !isAutoconnectInfo;

/**
 * In a low window the minimum wins: at a height of 400 pixels, 25vh is 100, yet the list gets 120.
 */
export const listStyle = css({ maxHeight: '25vh', minHeight: 120, margin: `${spacing[400]}px 0` });

export function ConnectionsFilePicker({
	label,
	value,
	mode,
	disabled,
	onChange,
}: {
	label: string;
	/**
	 * Empty as long as no file is chosen.
	 */
	value: string;
	mode: 'open' | 'save';
	disabled: boolean;
	onChange: (path: string) => void;
}) {
	// Only the first path counts. An empty list calls nothing, so the earlier choice stays.
	const choose = useCallback(([path]: string[]) => path && onChange(path), [onChange]);
	return (
		<FormFieldContainer>
			<FilePickerDialog
				id="conn-import-export-file-input"
				label={label}
				accept=".json"
				variant="vertical"
				title="Select connections file"
				defaultPath="gannet-connections.json"
				buttonLabel="Select"
				mode={mode}
				disabled={disabled}
				values={value ? [value] : []}
				onChange={choose}
			/>
		</FormFieldContainer>
	);
}

const labelStyle = css({ display: 'inline-flex', alignItems: 'center', gap: spacing[100] });

export function PassphraseInput({
	label,
	description,
	required = false,
	value,
	error,
	accepted = false,
	disabled,
	onChange,
}: {
	label: string;
	description: string;
	required?: boolean;
	value: string;
	/** Why it doesn't fit. */
	error?: string;
	/** It was the right one, or none is needed. */
	accepted?: boolean;
	/**
	 * The field is also locked once the passphrase is accepted, whatever this says.
	 */
	disabled: boolean;
	onChange: (passphrase: string) => void;
}) {
	const input = useRef<HTMLInputElement>(null);
	// The field gets the focus: after the choice of a file, the passphrase is what comes next.
	useEffect(() => {
		// Runs on mounting and when required changes, so typing doesn't bring the focus back here.
		if (required) input.current?.focus();
	}, [required]);
	// A missing passphrase comes before the error passed in: required with an empty value shows
	// "Passphrase required", and the caller's error appears only after something is typed.
	const message = required && !value ? 'Passphrase required' : error;
	return (
		<FormFieldContainer>
			<TextInput
				ref={input}
				label={
					<span className={labelStyle}>
						{label}
						{accepted && <Icon glyph="CheckmarkWithCircle" title="Accepted" />}
					</span>
				}
				description={description}
				type="password"
				autoComplete="off"
				optional={!required}
				disabled={disabled || accepted}
				value={value}
				state={message ? 'error' : 'none'}
				errorMessage={message}
				onChange={({ target }) => onChange(target.value)}
				data-testid="conn-import-export-passphrase-input"
			/>
		</FormFieldContainer>
	);
}
