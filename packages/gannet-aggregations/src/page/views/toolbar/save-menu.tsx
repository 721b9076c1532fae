import { useCanWrite } from '@gannet/gannet-app-stores/page';
import { DropdownMenuButton, FormModal, Icon, TextInput } from '@gannet/gannet-components/page';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { isVersionAtLeast } from '@gannet/gannet-utils';
import { usePipelineStorage } from '@gannet/my-queries-storage/page';
import { useState } from 'react';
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
	const [question, setQuestion] = useState<'save' | 'save-as'>();
	const act = (action: 'save' | 'save-as' | 'create-view') => {
		if (action === 'create-view') dispatch(createView());
		else if (action === 'save' && name) void dispatch(savePipeline(name));
		else setQuestion(name ? action : 'save');
	};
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
			{question && <SaveDialog isCopy={question === 'save-as'} onClose={() => setQuestion(undefined)} />}
		</>
	);
}

function SaveDialog({ isCopy, onClose }: { isCopy: boolean; onClose: () => void }) {
	const dispatch = useDispatch();
	const currentName = useSelector(state => state.saved.name);
	const initialName = isCopy ? currentName : '';
	const [name, setName] = useState(initialName);
	useTrackOnChange(track => track('Screen', { name: 'save_pipeline_modal' }), []);
	return (
		<FormModal
			open
			isEdited={name !== initialName}
			title={isCopy ? 'Save Pipeline As...' : 'Save Pipeline'}
			submitButtonText="Save"
			submitDisabled={!name}
			onSubmit={() => {
				void dispatch(savePipeline(name, isCopy));
				onClose();
			}}
			onCancel={onClose}
		>
			<TextInput label="Name" value={name} onChange={({ currentTarget }) => setName(currentTarget.value)} />
		</FormModal>
	);
}
