import { getKeyNames } from '@gannet/desktop-runtime/page';
import { css, fontFamilies, Label, spacing, TextInput } from '@gannet/gannet-components/page';
import { type Ref, useId, useState } from 'react';

const rowStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100], padding: '0 8px' });
const inputStyle = css({ flex: '1 1 auto', '& input': { fontFamily: fontFamilies.code } });

interface PasswordPromptProps {
	ref: Ref<HTMLInputElement>;
	/** The question. */
	prompt: string;
	onFinish(text: string): void;
	onCancel(): void;
	/** Ends the script that asks. */
	onSigInt(): void;
}

/** Stands in the place of the input while a script asks for a password. */
export function PasswordPrompt({ ref, prompt, onFinish, onCancel, onSigInt }: PasswordPromptProps) {
	const id = useId();
	const [text, setText] = useState('');
	return (
		<div className={rowStyle}>
			<Label id={`${id}-label`} htmlFor={id}>
				{prompt}:&nbsp;
			</Label>
			<TextInput
				ref={ref}
				id={id}
				aria-labelledby={`${id}-label`}
				type="password"
				autoComplete="off"
				sizeVariant="xsmall"
				autoFocus
				className={inputStyle}
				value={text}
				onChange={event => setText(event.target.value)}
				onKeyDown={event => {
					if (event.nativeEvent.isComposing) return;
					if (event.key === 'Enter') onFinish(text);
					else if (event.key === 'Escape') onCancel();
					else if (event.ctrlKey && getKeyNames(event.nativeEvent).includes('c')) onSigInt();
					else if (event.ctrlKey && getKeyNames(event.nativeEvent).includes('w')) {
						// The key deletes a word, as in the input: it would close the tab.
						event.preventDefault();
						setText(text.replace(/\S*\s*$/, ''));
					}
				}}
			/>
		</div>
	);
}
