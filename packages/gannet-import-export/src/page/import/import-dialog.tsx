/*
 * Renders the import dialog, from picking a file to the button that starts the import. The
 * components read the store through selectors and dispatch actions or thunks, so choosing a file
 * or delimiter comes back to them as changed fields and status. While a CSV file is analyzed,
 * progress takes the place of the preview table; afterwards banners warn of columns and values
 * that may not arrive as they are in the file. These warnings follow from the analysis and the
 * user's current choices together.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Banner,
	Body,
	Button,
	Checkbox,
	css,
	ErrorSummary,
	FilePickerDialog,
	FormFieldContainer,
	Label,
	Link,
	Modal,
	ModalBody,
	ModalFooter,
	ModalFooterButton,
	ModalHeader,
	Option,
	palette,
	Select,
	SpinLoader,
	Subtitle,
	spacing,
} from '@gannet/gannet-components/page';
import { placeNamespace } from '@gannet/gannet-connections/page';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { useEffect, useMemo, useRef } from 'react';
import { findShortenedValue, findThousands, resolveDateOrder } from '../../csv-analysis';
import { findExclusiveColumns } from '../../exclusive-columns';
import { generalizeFieldPath } from '../../field-path';
import { InProgressDialog } from '../in-progress-dialog';
import { selectImportFileName, setDelimiter, skipCSVAnalyze } from './choose-file';
import { type ImportField, importStore } from './import-store';
import { PreviewTable } from './preview-table';
import { cancelImport, startImport } from './run-import';

const { useDispatch, useSelector } = importStore;

/**
 * The two dialogs have separate flags in the state: starting an import closes the first, while the
 * message about work in progress can open and close without touching the chosen file.
 */
export function ImportDialogs() {
	const dispatch = useDispatch();
	const isInProgressMessageOpen = useSelector(state => state.isInProgressMessageOpen);
	return (
		<>
			<ImportModal />
			<InProgressDialog
				operation="import"
				open={isInProgressMessageOpen}
				onClose={() => dispatch({ type: 'import-export/import/CLOSE_IN_PROGRESS_MESSAGE' })}
				data-testid="import-modal"
			/>
		</>
	);
}

const wideStyle = css({ width: 'min(960px, 100%)' });

function ImportModal() {
	const dispatch = useDispatch();
	const isOpen = useSelector(state => state.isOpen);
	const namespace = useSelector(state => state.namespace);
	const connectionId = useSelector(state => state.connectionId);
	const { connections } = importStore.useServices();
	const fileName = useSelector(state => state.fileName);
	const isCSV = useSelector(state => state.fileType === 'csv');
	const isAnalyzed = useSelector(state => state.analyzeStatus === 'COMPLETED');
	const firstErrors = useSelector(state => state.firstErrors);
	const analyzeError = useSelector(state => state.analyzeError);
	// One changed field is enough to count as edited. The delimiter and the checkboxes of the
	// options don't count.
	const isEdited = useSelector(state => state.choices.size > 0);
	const hasFields = useSelector(state => state.fields.some(({ checked }) => checked));
	useTrackOnChange(track => isOpen && track('Screen', { name: 'import_modal' }), [isOpen]);
	const body = useRef<HTMLDivElement>(null);
	const importButton = useRef<HTMLButtonElement>(null);
	// The errors stand at the bottom of the body, below the options and possibly a long table, so
	// they are scrolled into view. An empty list leaves the position alone.
	useEffect(() => {
		if (isOpen && firstErrors.length) body.current?.scrollTo({ top: body.current.scrollHeight });
	}, [isOpen, firstErrors]);

	// A JSON file is ready once it is chosen. A CSV file also needs a completed analysis and at
	// least one checked field, so one with 4 fields, all unchecked, can't be imported; neither can
	// one whose analysis failed.
	const isReady = fileName !== '' && (!isCSV || (isAnalyzed && hasFields));
	// CLOSE merely hides the dialog in the state, so ending the work takes a dispatch of its own.
	const close = () => {
		dispatch(cancelImport());
		dispatch({ type: 'import-export/import/CLOSE' });
	};
	// With nothing to show yet, the file picker opens by itself without a dialog around it, and
	// cancelling it closes everything. An error alone is enough for the full dialog, which then
	// offers the picker again.
	if (!fileName && !firstErrors.length) {
		return (
			isOpen && (
				<div hidden>
					<ImportFilePicker autoOpen onCancel={close} />
				</div>
			)
		);
	}
	return (
		<Modal
			open={isOpen}
			setOpen={close}
			isEdited={isEdited}
			initialFocus={fileName ? '[data-testid=import-button]' : undefined}
			contentClassName={isCSV ? wideStyle : undefined}
			data-testid="import-modal"
		>
			<ModalHeader
				title="Import"
				subtitle={`To collection ${placeNamespace(namespace, connections.getConnectionById(connectionId)?.title ?? '')}`}
			/>
			<ModalBody ref={body}>
				<ImportOptions />
				{isCSV && !analyzeError && <Fields onSkip={() => importButton.current?.focus()} />}
				{firstErrors.length > 0 && <ErrorSummary errors={firstErrors.map(({ message }) => message)} />}
				{analyzeError && <ErrorSummary data-testid="analyze-error" errors={analyzeError.message} />}
			</ModalBody>
			<ModalFooter>
				<ModalFooterButton
					ref={importButton}
					variant="primary"
					data-testid="import-button"
					disabled={!isReady}
					onClick={() => void dispatch(startImport())}
				>
					Import
				</ModalFooterButton>
				<ModalFooterButton data-testid="cancel-button" onClick={close}>
					Cancel
				</ModalFooterButton>
			</ModalFooter>
		</Modal>
	);
}

/**
 * Serves both the hidden first choice and the options. In the options there is no onCancel, so an
 * empty choice there keeps the file that was chosen before.
 */
function ImportFilePicker({ autoOpen, onCancel }: { autoOpen?: boolean; onCancel?: () => void }) {
	const dispatch = useDispatch();
	const fileName = useSelector(state => state.fileName);
	return (
		<FilePickerDialog
			id="import-file"
			label="Import file:"
			title="Select JSON or CSV to import"
			buttonLabel="Select"
			mode="open"
			variant="small"
			autoOpen={autoOpen}
			values={fileName ? [fileName] : []}
			onChange={([path]) => {
				if (path) void dispatch(selectImportFileName(path));
				else onCancel?.();
			}}
		/>
	);
}

const delimiters = { Comma: ',', Tab: '\t', Semicolon: ';', Space: ' ' };

const optionsStyle = css({ display: 'grid', gap: spacing[200] });
const delimiterStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });
const delimiterSelectStyle = css({ minWidth: 130 });

function ImportOptions() {
	const dispatch = useDispatch();
	const isCSV = useSelector(state => state.fileType === 'csv');
	// A state without a delimiter is shown as a comma, the same default that loadCSVPreview reads
	// with.
	const delimiter = useSelector(state => state.delimiter) ?? ',';
	const ignoreBlanks = useSelector(state => state.ignoreBlanks);
	const stopOnErrors = useSelector(state => state.stopOnErrors);
	// Pressing Enter in a form can submit it, which would load the page anew; the handler prevents
	// that.
	return (
		<form onSubmit={event => event.preventDefault()}>
			<ImportFilePicker />
			<FormFieldContainer className={optionsStyle}>
				<Subtitle as="h2">Options</Subtitle>
				{isCSV && (
					<>
						<div className={delimiterStyle}>
							<Label htmlFor="import-delimiter">Select delimiter</Label>
							<Select
								id="import-delimiter"
								aria-label="Delimiter"
								data-testid="import-delimiter-select"
								className={delimiterSelectStyle}
								allowDeselect={false}
								size="small"
								value={delimiter}
								onChange={value => void dispatch(setDelimiter(value))}
							>
								{Object.entries(delimiters).map(([name, value]) => (
									<Option key={name} value={value}>
										{name}
									</Option>
								))}
								{/* A file can name a delimiter of its own. */}
								{!Object.values(delimiters).includes(delimiter) && <Option value={delimiter}>{delimiter}</Option>}
							</Select>
						</div>
						<Checkbox
							label="Ignore empty strings"
							checked={ignoreBlanks}
							onChange={() => dispatch({ type: 'import-export/import/SET_IGNORE_BLANKS', ignoreBlanks: !ignoreBlanks })}
						/>
					</>
				)}
				<Checkbox
					label="Stop on errors"
					data-testid="import-stop-on-errors"
					checked={stopOnErrors}
					onChange={() => dispatch({ type: 'import-export/import/SET_STOP_ON_ERRORS', stopOnErrors: !stopOnErrors })}
				/>
			</FormFieldContainer>
		</form>
	);
}

const sectionStyle = css({ display: 'grid', gap: spacing[200], marginBottom: spacing[400] });

/** The button that skips the analysis goes with it, so its owner has to move the focus. */
function Fields({ onSkip }: { onSkip: () => void }) {
	// A failed analysis isn't COMPLETED either, but ImportModal leaves this section out then.
	// Otherwise the progress would stay on the screen.
	const isAnalyzed = useSelector(state => state.analyzeStatus === 'COMPLETED');
	return (
		<section className={sectionStyle}>
			<Subtitle as="h2">Specify Fields and Types</Subtitle>
			<Body>
				<Link href={makerPage('/docs/veltodb-shell/reference/data-types/')}>Learn more about data types</Link>
			</Body>
			{isAnalyzed && <ExclusiveColumns />}
			{isAnalyzed && <ChangedValues />}
			{isAnalyzed ? <PreviewTable /> : <AnalysisProgress onSkip={onSkip} />}
		</section>
	);
}

/** Whether a column can hold anything: spreadsheets also write empty ones. */
const mayHoldValues = ({ result }: ImportField) => !result || [...result.types.keys()].some(type => type !== 'blank');

/** Says beforehand why rows won't be imported as the file has them. */
function ExclusiveColumns() {
	const headers = useSelector(state => state.headers);
	const fields = useSelector(state => state.fields);
	// Unchecked and empty columns are left out, so a warning can go away when the user unchecks a
	// field. Headers keep their positions in lists and field paths don't, hence the comparison by
	// generalized path.
	const exclusive = useMemo(() => {
		const wanted = new Set(fields.filter(field => field.checked && mayHoldValues(field)).map(({ path }) => path));
		return [...findExclusiveColumns(headers.filter(header => wanted.has(generalizeFieldPath(header))))];
	}, [headers, fields]);
	// A pair of equal names means a repeated header: "a" with "a" goes into this list, while "a"
	// with "a.b" would belong to the other warning. Of the latter kind just the first pair is
	// shown.
	const repeated = exclusive.filter(([first, second]) => first === second).map(([name]) => `"${name}"`);
	const pair = exclusive.find(([first, second]) => first !== second);
	return (
		<>
			{repeated.length > 0 && (
				<Banner variant="warning">
					Several columns are called {repeated.join(' or ')}. Only the last one of a name is imported.
				</Banner>
			)}
			{pair && (
				<Banner variant="warning">
					"{pair[0]}" and "{pair[1]}" exclude each other: rows with a value in both can't be imported.
				</Banner>
			)}
		</>
	);
}

/** Without an analysis nothing is known of the dates. */
const hasUnclearDates = ({ checked, type, result }: ImportField) =>
	checked && type === 'date' && (!result || resolveDateOrder(result) === 'unclear');

/**
 * Compares with undefined so that 0 would count, too. Read as milliseconds, 2027 is about two
 * seconds after the start of 1970.
 */
const hasEarlyNumber = ({ checked, type, result }: ImportField) =>
	checked && type === 'date' && result?.earlyNumber !== undefined;

/**
 * Gives the value itself, which serves as the condition and as the example in the banner. It
 * depends on the chosen type, so another type can make the warning go away.
 */
const findShortened = ({ checked, type, result }: ImportField) =>
	checked && result ? findShortenedValue(result.types, type) : undefined;

/**
 * An example is 1.234, which is read as a little more than 1 although 1234 may be meant.
 */
const findWithThousands = ({ checked, type, result }: ImportField) =>
	checked && result ? findThousands(result, type) : undefined;

/** Says which values change, or may become other days or numbers than are meant. */
function ChangedValues() {
	const fields = useSelector(state => state.fields);
	// The lists are worked out anew from the fields on each render, so they follow a changed type
	// or checkbox. A field may stand in several of them.
	const unclear = fields.filter(hasUnclearDates);
	const early = fields.filter(hasEarlyNumber);
	const withThousands = fields.filter(field => findWithThousands(field) !== undefined);
	const shortened = fields.filter(field => findShortened(field) !== undefined);
	return (
		<>
			{unclear.length > 0 && (
				<Banner variant="warning">
					In {listNames(unclear)}, 02/01/2027 is read as 1 February 2027. If the day comes first in your file, import
					the texts as String.
				</Banner>
			)}
			{early.length > 0 && (
				<Banner variant="warning">
					In {listNames(early)}, numbers such as {early[0]?.result?.earlyNumber} are read as milliseconds, which gives
					dates in 1970. If they mean something else, import them as Number.
				</Banner>
			)}
			{withThousands[0] && (
				<Banner variant="warning">
					In {listNames(withThousands)}, the point in {findWithThousands(withThousands[0])} is read as a decimal point.
					If it separates thousands in your file, import the texts as String.
				</Banner>
			)}
			{shortened[0] && (
				<Banner variant="warning">
					In {listNames(shortened)}, values such as {findShortened(shortened[0])} have more digits than can be stored,
					and lose the last ones. Decimal128 keeps those of numbers, and String all.
				</Banner>
			)}
		</>
	);
}

const listNames = (fields: readonly ImportField[]) => fields.map(({ path }) => `"${path}"`).join(', ');

const progressStyle = css({
	display: 'grid',
	justifyItems: 'center',
	gap: spacing[200],
	padding: spacing[400],
	border: `1px solid ${palette.gray.base}`,
	borderRadius: spacing[200],
	textAlign: 'center',
});
const percentageStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });

function AnalysisProgress({ onSkip }: { onSkip: () => void }) {
	const dispatch = useDispatch();
	const processed = useSelector(state => state.analyzeBytesProcessed);
	const total = useSelector(state => state.analyzeBytesTotal);
	// The total is 0 when the size of the file isn't known or the file is empty. Then the
	// percentage is left out, since 0 / 0 would show NaN. With 512 of 2048 bytes it shows 25%.
	return (
		<div className={progressStyle}>
			<Body weight="medium">Detecting field types</Body>
			{total > 0 && (
				<Body as="div" className={percentageStyle}>
					<SpinLoader /> {Math.round((processed / total) * 100)}%
				</Body>
			)}
			<Body>
				We are scanning your CSV file row by row to detect the field types. You can skip this step and manually assign
				field types at any point during the process.
			</Body>
			<Button
				size="small"
				data-testid="skip-csv-analyze-button"
				onClick={() => {
					// The state becomes COMPLETED after the awaited analysis has returned, not
					// during this call. So this button is still there when onSkip moves the focus.
					dispatch(skipCSVAnalyze());
					onSkip();
				}}
			>
				Skip
			</Button>
		</div>
	);
}
