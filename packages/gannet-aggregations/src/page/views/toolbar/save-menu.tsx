/*
 * Offers to save the pipeline under a name or to make a view of it, and asks for a name where one
 * is needed. The menu entries depend on storage, write access, errors and the server version.
 * `SaveMenu` owns the form's state, and `SaveDialog` is shown as long as there is one: typing
 * replaces the form through `onChange`, and calling that without an argument removes it.
 */
import { useCanWrite } from '@gannet/gannet-app-stores/page';
import { DropdownMenuButton, FormModal, Icon, TextInput } from '@gannet/gannet-components/page';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { isVersionAtLeast } from '@gannet/gannet-utils';
import { useTabState } from '@gannet/gannet-workspaces/page';
import { usePipelineStorage } from '@gannet/my-queries-storage/page';
import { findError } from '../../state/pipeline-mode';
import { createView, savePipeline } from '../../state/saved-pipelines';
import { aggregationsStore } from '../../state/store';

const { useDispatch, useSelector } = aggregationsStore;

/** The first server version with views. */
const firstVersionWithViews = '3.4.0-alpha0';

/** Keeps the pipeline in this program, or as a view in the database. */
export function SaveMenu() {
	const dispatch = useDispatch();
	const name = useSelector(state => state.saved.name);
	const serverVersion = useSelector(state => state.serverVersion);
	const isBlocked = useSelector(findError) !== undefined;
	const canSave = usePipelineStorage() !== undefined;
	const canWrite = useCanWrite();
	// Undefined means that no dialog is open. The typed name is part of this state, so the dialog
	// itself keeps nothing.
	const [form, setForm] = useTabState<SaveForm | undefined>('save pipeline', undefined);
	// With the name "a", "Save" stores at once and "Save as" opens the form as a copy with "a"
	// filled in. Without a name both open the same empty form with `isCopy` false, since there is
	// nothing yet to copy from.
	const act = (action: 'save' | 'save-as' | 'create-view') => {
		if (action === 'create-view') dispatch(createView());
		else if (action === 'save' && name) void dispatch(savePipeline(name));
		else setForm({ isCopy: name !== '', name });
	};
	// A view is written to the database, so it takes write access, a pipeline without errors and a
	// server that knows views. The `alpha0` in the bound lets early builds of 3.4.0 pass as well.
	const canCreateView = canWrite && !isBlocked && isVersionAtLeast(serverVersion, firstVersionWithViews);
	return (
		<>
			<DropdownMenuButton
				data-testid="save-menu"
				buttonText="Save"
				buttonProps={{ size: 'xsmall', variant: 'primary', 'aria-label': 'Save', leftGlyph: <Icon glyph="Save" /> }}
				actions={[
					...(canSave
						? ([
								{ action: 'save', label: 'Save' },
								{ action: 'save-as', label: 'Save as' },
							] as const)
						: []),
					...(canCreateView ? ([{ action: 'create-view', label: 'Create view' }] as const) : []),
				]}
				onAction={act}
			/>
			{form && <SaveDialog {...form} onChange={setForm} />}
		</>
	);
}

interface SaveForm {
	isCopy: boolean;
	/** What is typed so far. */
	name: string;
}

/** Asks for the pipeline's name. Who calls `onChange` without a form closes the dialog. */
function SaveDialog({ isCopy, name, onChange }: SaveForm & { onChange: (form?: SaveForm) => void }) {
	const dispatch = useDispatch();
	const currentName = useSelector(state => state.saved.name);
	// The name the form started with, against which `isEdited` compares. A copy starts with the
	// current name, so opening "Save as" and typing nothing does not count as an edit.
	const initialName = isCopy ? currentName : '';
	// The empty dependency list makes this one event per opening. Typing gives new props to the
	// same mounted dialog and is not tracked.
	useTrackOnChange(track => track('Screen', { name: 'save_pipeline_modal' }), []);
	return (
		<FormModal
			open
			isEdited={name !== initialName}
			title={isCopy ? 'Save Pipeline As...' : 'Save Pipeline'}
			submitButtonText="Save"
			submitDisabled={!name}
			onSubmit={() => {
				// The save is started but not awaited, so the dialog closes without waiting for
				// the outcome. An empty name cannot get here through the button, which is disabled
				// then.
				void dispatch(savePipeline(name, isCopy));
				onChange();
			}}
			onCancel={() => onChange()}
		>
			<TextInput
				label="Name"
				value={name}
				onChange={({ currentTarget }) => onChange({ isCopy, name: currentTarget.value })}
			/>
		</FormModal>
	);
}
