import { Button, css, spacing, TextInput, VisuallyHidden } from '@gannet/gannet-components/page';
import { useConnectionTelemetry } from '@gannet/gannet-connections/page';
import type { RecentQuery } from '@gannet/my-queries-storage/page';
import { type FormEvent, useEffect, useId, useRef, useState } from 'react';
import { saveRecentAsFavorite } from '../history';
import { queryBarStore } from '../store';

const formStyle = css({ display: 'flex', gap: spacing[200] });
const inputStyle = css({ flex: 1 });

interface SaveQueryFormProps {
	query: RecentQuery;
	name: string;
	onNameChange: (name: string) => void;
	onSaved: () => void;
	onCancel: () => void;
}

/** Asks for the name of a new favourite. */
export function SaveQueryForm({ query, name, onNameChange, onSaved, onCancel }: SaveQueryFormProps) {
	const dispatch = queryBarStore.useDispatch();
	const track = useConnectionTelemetry();
	const input = useRef<HTMLInputElement>(null);
	const labelId = useId();
	/** Why the query isn't saved; empty when it has no name. */
	const [failure, setFailure] = useState<string>();
	useEffect(() => input.current?.focus(), []);

	const save = async (event: FormEvent) => {
		event.preventDefault();
		// The event ends here: the query bar, a form too, is above this one in the tree.
		event.stopPropagation();
		track('Query History Favorite Added', { isUpdateQuery: !!query.update });
		try {
			await dispatch(saveRecentAsFavorite(query, name));
			onSaved();
		} catch (error) {
			setFailure(name.trim() && (error as Error).message);
		}
	};
	return (
		// biome-ignore lint/a11y/useKeyWithClickEvents: it only keeps clicks to itself.
		<form className={formStyle} onSubmit={save} onClick={event => event.stopPropagation()}>
			<VisuallyHidden id={labelId}>Name</VisuallyHidden>
			<TextInput
				ref={input}
				className={inputStyle}
				sizeVariant="small"
				aria-labelledby={labelId}
				placeholder="Favorite Name"
				value={name}
				state={failure === undefined ? 'none' : 'error'}
				errorMessage={failure || undefined}
				onChange={({ currentTarget }) => onNameChange(currentTarget.value)}
			/>
			<Button size="small" variant="primary" type="submit">
				Save
			</Button>
			<Button size="small" onClick={onCancel}>
				Cancel
			</Button>
		</form>
	);
}
