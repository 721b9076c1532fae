import { useEditingFocus } from './editing-focus';
import { TextEditor } from './text-editor';
import { countColumns } from './text-width';

interface KeyEditorProps {
	/** The `uuid` of the key's element. */
	id: string;
	value: string;
	valid: boolean;
	validationMessage?: string;
	onChange: (text: string) => void;
}

export const keyWidth = (key: string) => `${Math.max(countColumns(key), 1)}.5ch`;

/** The input for the name of a field. */
export function KeyEditor({ id, ...key }: KeyEditorProps) {
	const editor = useEditingFocus(id, 'key');
	return (
		<TextEditor
			{...key}
			editor={editor}
			aria-label="Field name"
			data-testid="ferrule-document-key-editor"
			style={{ width: keyWidth(key.value) }}
		/>
	);
}
