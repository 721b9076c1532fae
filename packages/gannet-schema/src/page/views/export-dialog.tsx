/*
 * Draws the export dialog from the export state and sends what the user does back as thunks.
 * Picking a format starts the formatting, and the lower part of the body follows its status with a
 * loader, an error or the text. The dialog holds no state of its own, so opening, closing and the
 * chosen format are all decided in the store.
 */
import {
	CancelLoader,
	css,
	ErrorSummary,
	Label,
	Link,
	Modal,
	ModalBody,
	ModalFooter,
	ModalFooterButton,
	ModalHeader,
	RadioBox,
	RadioBoxGroup,
	SpinLoader,
	spacing,
} from '@gannet/gannet-components/page';
import { CodemirrorMultilineEditor } from '@gannet/gannet-editor/page';
import type { ReactNode } from 'react';
import type { SchemaFormat } from '../..';
import { cancelExport, changeFormat, closeExport, downloadSchema, reportExport } from '../state/export';
import { schemaStore } from '../state/store';

/**
 * The formats in the order of their radio boxes. The form "legacyJSON" is not offered here; the
 * menu command copies it without this dialog.
 */
const formats: readonly { format: SchemaFormat; title: string; description: ReactNode }[] = [
	{
		format: 'standardJSON',
		title: 'Standard',
		description: (
			<>
				For broad compatibility with tools and systems that rely on standard&nbsp;
				<Link href="https://json-schema.org/" target="_blank">
					JSON Schema
				</Link>
			</>
		),
	},
	{
		format: 'veltoDBJSON',
		title: 'VeltoDB',
		description: 'For VeltoDB-specific data validation at the database level (includes BSON data types)',
	},
	{
		format: 'expandedJSON',
		title: 'Expanded',
		description: 'For schema analysis to help with understanding and documenting your data',
	},
];

/**
 * Ties the label to the group, and serves as the name that makes the radio boxes exclude one
 * another.
 */
const groupId = 'export-schema-format-type-box-group';
const descriptionStyle = css({ marginTop: spacing[200] });
/**
 * The minimum height keeps the dialog from shrinking when the small loader takes the place of the
 * editor.
 */
const contentStyle = css({ marginTop: spacing[400], minHeight: 200 });
const loaderStyle = css({ margin: `${spacing[600]}px auto` });
const editorStyle = css({ height: 'max(30vh, 200px)' });

/** Shows the schema in each of its forms, to copy or to save. */
export function ExportDialog() {
	const dispatch = schemaStore.useDispatch();
	const { isOpen, exportFormat, exportStatus, exportedSchema } = schemaStore.useSelector(state => state.schemaExport);
	// Serves both the Cancel button and the ways of closing that the modal itself offers, so each
	// of them also aborts a formatting run.
	const close = () => dispatch(closeExport());
	return (
		<Modal open={isOpen} setOpen={close} isEdited={false} data-testid="schema-export-modal">
			<ModalHeader title="Export JSON Schema" />
			<ModalBody>
				<Label htmlFor={groupId} id={`${groupId}-label`}>
					Select format:
				</Label>
				<RadioBoxGroup
					id={groupId}
					data-testid={groupId}
					name={groupId}
					size="compact"
					aria-labelledby={`${groupId}-label`}
					value={exportFormat}
					onChange={({ target }) => void dispatch(changeFormat(target.value as SchemaFormat))}
				>
					{formats.map(({ format, title }) => {
						// Built from the format and not from the title, so a change of wording
						// leaves the ids as they are.
						const id = `export-schema-format-${format}-button`;
						return (
							<RadioBox key={format} id={id} data-testid={id} value={format}>
								{title}
							</RadioBox>
						);
					})}
				</RadioBoxGroup>
				<div className={descriptionStyle}>{formats.find(({ format }) => format === exportFormat)?.description}</div>
				<div className={contentStyle}>
					<ExportedSchema />
				</div>
			</ModalBody>
			<ModalFooter>
				<ModalFooterButton
					variant="primary"
					// The button waits while another form is made: the text is still that of the one before.
					disabled={exportStatus === 'inprogress' || !exportedSchema}
					leftGlyph={exportStatus === 'inprogress' ? <SpinLoader /> : undefined}
					data-testid="schema-export-download-button"
					onClick={() => dispatch(downloadSchema())}
				>
					Export..
				</ModalFooterButton>
				<ModalFooterButton onClick={close}>Cancel</ModalFooterButton>
			</ModalFooter>
		</Modal>
	);
}

/**
 * Shows one of three views, depending on the status. The text is reached only if the status is
 * "complete".
 */
function ExportedSchema() {
	const dispatch = schemaStore.useDispatch();
	const { exportStatus, exportedSchema, errorMessage, exportFormat } = schemaStore.useSelector(
		state => state.schemaExport,
	);
	// Checked first, because the state may still hold the text and the error of an earlier format.
	// "Stop" ends the formatting but leaves the dialog open, unlike Cancel in the footer.
	if (exportStatus === 'inprogress') {
		return (
			<CancelLoader
				className={loaderStyle}
				data-testid="schema-export-loader"
				progressText="Formatting Schema"
				cancelText="Stop"
				onCancel={() => dispatch(cancelExport())}
			/>
		);
	}
	// A stopped export ends here too, and reads "An error occurred during schema export:
	// cancelled".
	if (exportStatus === 'error') {
		return (
			<ErrorSummary
				data-testid="schema-export-error-message"
				errors={`An error occurred during schema export: ${errorMessage}`}
			/>
		);
	}
	// Copying counts as an export like a download does, but leaves the dialog open.
	return (
		<div className={editorStyle}>
			<CodemirrorMultilineEditor
				data-testid="export-schema-content"
				aria-label="JSON Schema"
				language="json"
				text={exportedSchema}
				readOnly
				copyable
				onCopy={() => dispatch(reportExport('schema_tab', exportFormat))}
				formattable={false}
				showAnnotationsGutter={false}
				showLineNumbers={false}
				initialJSONFoldAll={false}
			/>
		</div>
	);
}
