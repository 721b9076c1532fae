/*
 * Renders a button that opens a file picker for .vdm files and passes the first chosen file to the
 * import. An empty choice does nothing, and the picker's click handler replaces any from the
 * props.
 */
import { Button, FileSelector } from '@gannet/gannet-components/page';
import type { ComponentProps } from 'react';
import { importDiagram } from '../state/diagram';
import { dataModelingStore } from '../state/store';

/** Lets the user choose a diagram file. */
export function ImportButton(props: ComponentProps<typeof Button>) {
	const dispatch = dataModelingStore.useDispatch();
	return (
		<FileSelector
			accept=".vdm"
			onSelect={([file]) => file && void dispatch(importDiagram(file))}
			trigger={({ onClick }) => (
				<Button {...props} onClick={onClick}>
					Import Diagram
				</Button>
			)}
		/>
	);
}
