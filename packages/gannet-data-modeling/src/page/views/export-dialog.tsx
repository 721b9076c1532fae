/*
 * Lets the user pick a file format and start the export of the diagram. The dialog has no state of
 * its own: whether it is open, which format is chosen and whether an export is running all come
 * from the store, and each input only dispatches. It can therefore stay mounted while closed and
 * be opened from the toolbar by an action.
 */
import {
	css,
	Description,
	Icon,
	Label,
	Modal,
	ModalBody,
	ModalFooter,
	ModalFooterButton,
	ModalHeader,
	PngIcon,
	Radio,
	RadioGroup,
	SpinLoader,
	spacing,
} from '@gannet/gannet-components/page';
import type { ReactNode } from 'react';
import type { ExportFormat } from '../state/actions';
import { closeExport, exportDiagram } from '../state/export';
import { dataModelingStore } from '../state/store';

/**
 * The order here is the order on screen. `format` is the value of the radio button and comes back
 * unchanged in its change event, which is why the cast to ExportFormat there holds.
 */
const formats: readonly { format: ExportFormat; label: string; icon: ReactNode; description: string }[] = [
	{
		format: 'diagram',
		label: 'Diagram File',
		icon: <Icon glyph="Diagram" role="presentation" />,
		description: 'Importable into Gannet so teammates can collaborate.',
	},
	{
		format: 'png',
		label: 'PNG',
		icon: <PngIcon />,
		description: 'Shareable image for documentation or presentations.',
	},
	{
		format: 'json',
		label: 'JSON',
		icon: <Icon glyph="CurlyBraces" role="presentation" />,
		description: 'Raw schema data for programmatic use.',
	},
];

/**
 * Ties the visible label to the radio group for screen readers, as a label rendered as a div names
 * no input by itself.
 */
const labelId = 'export-diagram-format';
const groupStyle = css({ display: 'grid', gap: spacing[200], marginTop: spacing[200] });
const formatStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });
/**
 * The fixed width makes the texts begin at the same place, however wide each icon is.
 */
const iconStyle = css({ display: 'flex', justifyContent: 'center', flex: 'none', width: 24 });

/** Asks in which form the diagram goes out. */
export function ExportDialog() {
	const dispatch = dataModelingStore.useDispatch();
	// Export is disabled until a format is chosen and again while an export runs, so a second
	// click can't start another one.
	const { isModalOpen, isExporting, exportFormat } = dataModelingStore.useSelector(state => state.exportDiagram);
	// Used by the Cancel button and by the modal's own closing. The value that the modal passes to
	// `setOpen` is ignored, so any such call closes.
	const close = () => dispatch(closeExport());
	return (
		<Modal open={isModalOpen} setOpen={close} isEdited={false} data-testid="export-diagram-modal">
			<ModalHeader title="Export data model" />
			<ModalBody>
				<Label as="div" id={labelId}>
					Select file format:
				</Label>
				<RadioGroup
					className={groupStyle}
					aria-labelledby={labelId}
					name="export-diagram-format"
					value={exportFormat ?? ''}
					onChange={({ target }) =>
						dispatch({
							type: 'data-modeling/export-diagram/FORMAT_SELECTED',
							format: target.value as ExportFormat,
						})
					}
				>
					{formats.map(({ format, label, icon, description }) => (
						<Radio key={format} value={format} data-testid={`export-format-${format}`}>
							<div className={formatStyle}>
								<span className={iconStyle}>{icon}</span>
								<div>
									<div>{label}</div>
									<Description>{description}</Description>
								</div>
							</div>
						</Radio>
					))}
				</RadioGroup>
			</ModalBody>
			<ModalFooter>
				<ModalFooterButton
					variant="primary"
					disabled={!exportFormat || isExporting}
					leftGlyph={isExporting ? <SpinLoader /> : undefined}
					onClick={() => void dispatch(exportDiagram())}
				>
					Export
				</ModalFooterButton>
				<ModalFooterButton onClick={close}>Cancel</ModalFooterButton>
			</ModalFooter>
		</Modal>
	);
}
