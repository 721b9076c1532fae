/*
 * Draws the export modal and the notice that an export is already running, both driven by
 * exportStore. The store's status picks one of three steps: all or some fields, the table of
 * fields, or the file format. The radio choices live in ExportForm's own state until they are
 * needed. The last step opens a save dialog, and only once a path comes back is runExport
 * dispatched with that path and the chosen format.
 */
import type { EJSONFormat } from '@gannet/bson';
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Accordion,
	Banner,
	css,
	FormFieldContainer,
	Label,
	Link,
	Modal,
	ModalBody,
	ModalFooter,
	ModalFooterButton,
	ModalHeader,
	Radio,
	RadioBox,
	RadioBoxGroup,
	RadioGroup,
	spacing,
	useFileInputBackend,
	useId,
} from '@gannet/gannet-components/page';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { toFileName } from '@gannet/gannet-utils';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { ExportFormat } from '../../exporter';
import { queryHasProjection } from '../../projection';
import { InProgressDialog } from '../in-progress-dialog';
import { CodePreview } from './code-preview';
import { exportStore, hasSelectedFields } from './export-store';
import { FieldsTable } from './fields-table';
import { backToSelectFieldOptions, closeExport, runExport, selectFieldsToExport } from './run-export';

const { useDispatch, useSelector } = exportStore;

/**
 * The two dialogs hang on separate flags, since OpenExport sets only one of them: isOpen for a new
 * export, or isInProgressMessageOpen while one is still running.
 */
export function ExportDialogs() {
	const dispatch = useDispatch();
	const isOpen = useSelector(state => state.isOpen);
	const isInProgressMessageOpen = useSelector(state => state.isInProgressMessageOpen);
	const exportFullCollection = useSelector(state => state.exportFullCollection);
	const hasSelection = useSelector(hasSelectedFields);
	const subtitle = useSelector(
		({ aggregation, namespace }) => `${aggregation ? 'Aggregation on' : 'Collection'} ${namespace}`,
	);
	// The isOpen guard keeps the closing of the modal, which changes isOpen as well, from being
	// tracked as a screen.
	useTrackOnChange(track => isOpen && track('Screen', { name: 'export_modal' }), [isOpen]);
	return (
		<>
			<Modal
				open={isOpen}
				setOpen={() => dispatch(closeExport())}
				isEdited={hasSelection}
				initialFocus={exportFullCollection ? undefined : '#export-collection-code-preview-wrapper'}
				data-testid="export-modal"
			>
				<ModalHeader title="Export" subtitle={subtitle} />
				{/* It is drawn anew at each opening, so its choices begin anew, too. */}
				<ExportForm />
			</Modal>
			<InProgressDialog
				operation="export"
				open={isInProgressMessageOpen}
				onClose={() => dispatch({ type: 'gannet-import-export/export/CloseInProgressMessage' })}
				data-testid="export-in-progress-modal"
			/>
		</>
	);
}

const bodyStyle = css({ paddingTop: spacing[400] });

/**
 * What one footer button says and does. Without disabled the button can be pressed.
 */
interface Action {
	text: string;
	testId: string;
	disabled?: boolean;
	act: () => void;
}

/**
 * Every step fills the same two button places, so ExportForm can render one footer for all of
 * them.
 */
interface Step {
	body: ReactNode;
	primary: Action;
	secondary: Action;
}

/** A step of the dialog: what it shows, and its buttons, which stay the same elements so that the focus stays with them. */
function ExportForm() {
	const dispatch = useDispatch();
	const status = useSelector(state => state.status);
	const namespace = useSelector(state => state.namespace);
	// Neither a pipeline nor a whole collection offers a choice of fields, so the first two steps
	// don't apply to them.
	const isWhole = useSelector(state => Boolean(state.aggregation || state.exportFullCollection));
	// getExportQuery passes on an empty filter for a pipeline or a whole collection, so a
	// projection in the query has no effect there and must not be announced.
	const hasProjection = useSelector(state => queryHasProjection(state.query)) && !isWhole;
	const selectsFields = useSelector(state => state.selectedFieldOption === 'select-fields');
	// The controller doubles as the loading flag: FetchFieldsToExport sets it, and success,
	// failure or going back to the first step clears it.
	const isLoading = useSelector(state => state.fieldsToExportAbortController !== undefined);
	const hasFields = useSelector(hasSelectedFields);
	// Kept here and not in FieldOptions, which is unmounted on the next step, so that the choice
	// is still there when the user comes back.
	const [fieldOption, setFieldOption] = useState('all-fields');
	const [fileType, setFileType] = useState<ExportFormat['fileType']>('json');
	const [variant, setVariant] = useState<EJSONFormat>('default');
	// The path arrives long after the click, through useSaveDialog, which calls the callback of
	// the latest render. The JSON variant is kept while CSV is chosen but left out of the format,
	// so switching back to JSON restores it.
	const chooseFile = useSaveDialog(path => {
		void dispatch(runExport(path, fileType === 'csv' ? { fileType } : { fileType, jsonFormatVariant: variant }));
	});

	// Cancel and Back share the second button's place. Which of them a step gets depends on
	// whether there is an earlier step to return to.
	const cancel = { text: 'Cancel', testId: 'export-close-export-button', act: () => dispatch(closeExport()) };
	const back = (act: () => void) => ({ text: 'Back', testId: 'export-back-button', act });
	const next = (act: () => void) => ({ text: 'Next', testId: 'export-next-step-button', act });
	const backToOptions = back(() => dispatch(backToSelectFieldOptions()));
	// All three entries are built on each render, but only the body that is picked below gets
	// mounted. State inside a body, such as the dismissed hint in FieldOptions, is therefore lost
	// when the step changes.
	const steps = {
		'select-field-options': {
			body: <FieldOptions option={fieldOption} onChange={setFieldOption} />,
			primary: next(() => {
				// The choice of all fields is named in the action, because the store may still
				// hold 'select-fields' from an earlier visit to the table. Without it the export
				// would stay narrowed to the ticked fields.
				if (fieldOption === 'select-fields') void dispatch(selectFieldsToExport());
				else dispatch({ type: 'gannet-import-export/export/ReadyToExport', selectedFieldOption: 'all-fields' });
			}),
			secondary: cancel,
		},
		'select-fields-to-export': {
			body: <FieldsTable isLoading={isLoading} />,
			primary: {
				...next(() => dispatch({ type: 'gannet-import-export/export/ReadyToExport' })),
				disabled: isLoading || !hasFields,
			},
			secondary: backToOptions,
		},
		'ready-to-export': {
			body: (
				<FormatOptions
					fileType={fileType}
					setFileType={setFileType}
					variant={variant}
					setVariant={setVariant}
					hasProjection={hasProjection}
				/>
			),
			primary: {
				text: 'Export…',
				testId: 'export-button',
				// The suggested name is made from namespace and type, and toFileName replaces what
				// doesn't suit a file name: for JSON, shop.o"r'ders becomes shop.o_r'ders.json.
				act: () =>
					chooseFile({
						title: 'Target output file',
						defaultPath: toFileName(`${namespace}.${fileType}`),
						buttonLabel: 'Select',
						filters: [
							{ name: fileType, extensions: [fileType] },
							{ name: 'All Files', extensions: ['*'] },
						],
					}),
			},
			secondary:
				isWhole || hasProjection
					? cancel
					: selectsFields
						? back(() => dispatch({ type: 'gannet-import-export/export/BackToSelectFieldsToExport' }))
						: backToOptions,
		},
	};
	// Status is undefined before the first opening and after a run has ended, and 'in-progress'
	// during one. All of these show the format step, which is also the place where exportFileError
	// is displayed, so the user can try again from there.
	const { body, primary, secondary }: Step = steps[!status || status === 'in-progress' ? 'ready-to-export' : status];
	return (
		<>
			<ModalBody className={bodyStyle}>{body}</ModalBody>
			<ModalFooter>
				<ModalFooterButton
					variant="primary"
					data-testid={primary.testId}
					disabled={primary.disabled}
					onClick={primary.act}
				>
					{primary.text}
				</ModalFooterButton>
				<ModalFooterButton data-testid={secondary.testId} onClick={secondary.act}>
					{secondary.text}
				</ModalFooterButton>
			</ModalFooter>
		</>
	);
}

/**
 * Holds no choice itself: the option comes from ExportForm and each change goes back there.
 * Nothing reaches the store until Next is pressed.
 */
function FieldOptions({ option, onChange }: { option: string; onChange: (option: string) => void }) {
	const labelId = useId();
	// Local on purpose of scope: the hint shows again whenever this step is mounted anew.
	const [isHintShown, setIsHintShown] = useState(true);
	return (
		<>
			<CodePreview />
			<Label id={labelId} htmlFor={`${labelId}-group`}>
				Fields to export
			</Label>
			<RadioBoxGroup
				id={`${labelId}-group`}
				aria-labelledby={labelId}
				size="compact"
				value={option}
				onChange={event => onChange(event.target.value)}
			>
				<RadioBox value="all-fields">All fields</RadioBox>
				<RadioBox value="select-fields">Select fields in table</RadioBox>
			</RadioBoxGroup>
			{isHintShown && (
				<FormFieldContainer>
					<Banner dismissible onClose={() => setIsHintShown(false)}>
						You can also use the <strong>Project</strong> field in the query bar to specify which fields to return or
						export.
					</Banner>
				</FormFieldContainer>
			)}
		</>
	);
}

/**
 * File type and variant belong to ExportForm, so they outlast this step when the user goes back to
 * the fields and returns.
 */
interface FormatOptionsProps {
	fileType: ExportFormat['fileType'];
	setFileType: (fileType: ExportFormat['fileType']) => void;
	variant: EJSONFormat;
	setVariant: (variant: EJSONFormat) => void;
	hasProjection: boolean;
}

/**
 * Reads the file error from the store, because it comes out of the run and not from a choice made
 * here. A whole collection gets no code preview, as there is no query to show.
 */
function FormatOptions({ fileType, setFileType, variant, setVariant, hasProjection }: FormatOptionsProps) {
	const exportFullCollection = useSelector(state => state.exportFullCollection);
	const exportFileError = useSelector(state => state.exportFileError);
	const labelId = useId();
	return (
		<>
			{!exportFullCollection && <CodePreview />}
			{hasProjection && (
				<Banner data-testid="export-projection-banner">
					Only projected fields will be exported. To export all fields, go back and leave the <strong>Project</strong>{' '}
					field empty.
				</Banner>
			)}
			<FormFieldContainer>
				<Label id={labelId} htmlFor={`${labelId}-group`}>
					Export File Type
				</Label>
				<RadioBoxGroup
					id={`${labelId}-group`}
					aria-labelledby={labelId}
					data-testid="select-file-type"
					size="compact"
					value={fileType}
					onChange={event => setFileType(event.target.value as ExportFormat['fileType'])}
				>
					<RadioBox value="json" data-testid="select-file-type-json">
						JSON
					</RadioBox>
					<RadioBox value="csv" data-testid="select-file-type-csv">
						CSV
					</RadioBox>
				</RadioBoxGroup>
			</FormFieldContainer>
			{fileType === 'csv' ? (
				<Banner variant="warning">
					Exporting with CSV may lose type information and is not suitable for backing up your data.{' '}
					<Link href={makerPage('/docs/gannet/current/import-export/#export-data-from-a-collection')}>Learn more</Link>
				</Banner>
			) : (
				<JSONFormatOptions variant={variant} setVariant={setVariant} />
			)}
			{exportFileError && (
				<FormFieldContainer>
					<Banner variant="danger">Error creating output file: {exportFileError}</Banner>
				</FormFieldContainer>
			)}
		</>
	);
}

/**
 * Taken from the backend's own signature so that the two can't drift apart. The mode is left out
 * because useSaveDialog sets it itself, and a caller shouldn't be able to ask for another.
 */
type SaveDialogOptions = Omit<
	Parameters<NonNullable<ReturnType<typeof useFileInputBackend>>['openFileChooser']>[0],
	'mode'
>;

/** Gives the function that asks for a file. */
function useSaveDialog(onChosen: (path: string) => void) {
	// May be undefined, in which case nothing is subscribed and the returned function does
	// nothing.
	const backend = useFileInputBackend();
	// The subscription below lasts as long as the backend does, so it must not hold on to one
	// render's callback. Without this ref, a user who switches from JSON to CSV would still get
	// the callback that was made when JSON was chosen.
	const latest = useRef(onChosen);
	// Has no dependency list, so it runs after every render and the ref follows each change of
	// file type and variant.
	useEffect(() => {
		latest.current = onChosen;
	});
	// An empty choice gives no path and is ignored. What onFilesChosen returns serves as the
	// effect's cleanup, which React runs when the backend changes or the form is unmounted.
	useEffect(() => backend?.onFilesChosen(([path]) => path && latest.current(path)), [backend]);
	return (options: SaveDialogOptions) => backend?.openFileChooser({ ...options, mode: 'save' });
}

/**
 * Shared by the default and canonical examples, which write this number alike. 5000000000 is above
 * 2147483647, the largest 32-bit integer, hence the $numberLong wrapper.
 */
const bigNumber = '"bignumber": { "$numberLong": "5000000000" }';
/**
 * The order here is the order of the radio buttons, and each value goes unchanged into
 * jsonFormatVariant.
 */
const variants: { value: EJSONFormat; name: string; description: ReactNode }[] = [
	{
		value: 'default',
		name: 'Default Extended JSON',
		description: `Example:  { "fortyTwo": 42, "oneHalf": 0.5, ${bigNumber} }`,
	},
	{
		value: 'relaxed',
		name: 'Relaxed Extended JSON',
		description:
			'Example: { "fortyTwo": 42, "oneHalf": 0.5, "bignumber": 5000000000 }. Large numbers (>= 2^^53) will change with this format.',
	},
	{
		value: 'canonical',
		name: 'Canonical Extended JSON',
		description: `Example: { "fortyTwo": { "$numberInt": "42" }, "oneHalf": { "$numberDouble": "0.5" }, ${bigNumber} }`,
	},
];

const formatOptionsStyle = css({ display: 'grid', gap: spacing[400], padding: `${spacing[200]}px 0` });

function JSONFormatOptions({ variant, setVariant }: Pick<FormatOptionsProps, 'variant' | 'setVariant'>) {
	const warning = useRef<HTMLDivElement>(null);
	// The warning appears below the options, where it may be out of sight in a scrolling dialog.
	// The effect runs after the commit, so the ref is already set, and 'nearest' moves nothing if
	// the warning is visible.
	useEffect(() => {
		if (variant === 'relaxed') warning.current?.scrollIntoView({ block: 'nearest' });
	}, [variant]);
	return (
		<Accordion text="Advanced JSON Format" data-testid="export-advanced-json-format">
			<div className={formatOptionsStyle}>
				<RadioGroup
					aria-label="JSON Format"
					data-testid="export-json-format-options"
					value={variant}
					onChange={event => setVariant(event.target.value as EJSONFormat)}
				>
					{variants.map(({ value, name, description }) => (
						<Radio key={value} value={value} description={description} data-testid={`export-json-format-${value}`}>
							{name}
						</Radio>
					))}
				</RadioGroup>
				<Link href={makerPage('/docs/gannet/current/import-export/')}>Learn more about JSON format</Link>
				{variant === 'relaxed' && (
					<div ref={warning}>
						<Banner variant="warning">
							Large numbers (&gt;= 2^^53) will lose precision with the relaxed EJSON format. This format is not
							recommended for data integrity.
						</Banner>
					</div>
				)}
			</div>
		</Accordion>
	);
}
