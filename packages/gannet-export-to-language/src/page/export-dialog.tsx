/*
 * Shows a query or pipeline in shell syntax beside its translation into a chosen language, with
 * boxes that change how the code is written. The dialog's state, the input and the choices live in
 * exportStore; the components dispatch changes there and read the result back. Each change of
 * input or choices starts a new asynchronous translation, which ends in either code or an error
 * text. An error also changes the left pane, which then shows the input as it was typed.
 */
import {
	Banner,
	Checkbox,
	Code,
	css,
	FormFieldContainer,
	InfoModal,
	Label,
	Language,
	spacing,
} from '@gannet/gannet-components/page';
import { prettify } from '@gannet/gannet-editor/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { maybeProtectConnectionString } from '@gannet/gannet-utils';
import { type ReactNode, useEffect, useId, useMemo, useState } from 'react';
import { exportStore, type InputExpression, reportCopy } from './store';
import type { Choices } from './translate';

/**
 * The store holds the key, while the language menu works with the display name, so both must be
 * unique. The first entry is shown when the stored key matches none.
 */
const languages = [
	{ displayName: 'Java', language: Language.Java, key: 'java' },
	{ displayName: 'Node', language: Language.JavaScript, key: 'javascript' },
	{ displayName: 'C#', language: Language.Cs, key: 'csharp' },
	{ displayName: 'Python', language: Language.Python, key: 'python' },
	{ displayName: 'Ruby', language: Language.Ruby, key: 'ruby' },
	{ displayName: 'Go', language: Language.Go, key: 'go' },
	{ displayName: 'Rust', language: Language.Rust, key: 'rust' },
	{ displayName: 'PHP', language: Language.Php, key: 'php' },
] as const;
const outputOptions = languages.map(({ displayName, language }) => ({ displayName, language }));
const inputOptions = [{ displayName: 'Shell', language: Language.JavaScript }];

const modalStyle = css({ width: 'min(1100px, 100%)' });
const panesStyle = css({
	display: 'grid',
	gridTemplateColumns: `repeat(auto-fit, minmax(min(100%, 320px), 1fr))`,
	gap: spacing[400],
});
const paneStyle = css({ minWidth: 0 });
/** The choices below stay in view. */
const codeStyle = css({ maxHeight: 'max(40vh, 200px)', overflowY: 'auto' });
const boxesStyle = css({
	display: 'flex',
	flexWrap: 'wrap',
	alignItems: 'start',
	gap: `${spacing[200]}px ${spacing[600]}px`,
	paddingBottom: spacing[200], // the rings around the boxes would make the dialog scroll
});

/** Shows a query or pipeline beside its translation. */
export function ExportToLanguageDialog() {
	const dispatch = exportStore.useDispatch();
	const isOpen = exportStore.useSelector(state => state.modalOpen);
	const mode = exportStore.useSelector(state => state.inputExpression.exportMode);
	return (
		<InfoModal
			open={isOpen}
			onClose={() => dispatch({ type: 'export-to-language/CLOSE_MODAL' })}
			title={`Export ${mode} To Language`}
			contentClassName={modalStyle}
			data-testid="export-to-language-modal"
		>
			<Translation />
		</InfoModal>
	);
}

function Translation() {
	const dispatch = exportStore.useDispatch();
	const choices = exportStore.useSelector(state => state.choices);
	// Only the changed choices are sent; the type lets a caller leave out the others.
	const onChange = (choices: Partial<Choices>) => dispatch({ type: 'export-to-language/Choose', choices });
	const input = exportStore.useSelector(state => state.inputExpression);
	const { code, error } = useTranspiler(input, choices);
	const { outputLanguage, includeImports, includeDrivers, useBuilders } = choices;
	const { displayName } = languages.find(({ key }) => key === outputLanguage) ?? languages[0];
	const isWrong = error !== undefined;
	// Formatting is repeated only when the input changes or an error appears or goes away, not
	// when a box is ticked.
	const inputText = useMemo(() => getInputText(input, isWrong), [input, isWrong]);

	const { exportMode, ...texts } = input;
	// With more texts than the main one, such as a filter and a sort, leaving out the driver
	// syntax drops the others, and the box then says so. A filter alone loses nothing.
	const isPartial = !includeDrivers && Object.keys(texts).length > 1;
	const main = exportMode === 'Pipeline' ? 'pipeline' : 'filter';

	// The name is both the field that is read from the choices and the one that is flipped, so a
	// box cannot show one choice and change another.
	const box = (
		name: 'includeImports' | 'includeDrivers' | 'useBuilders',
		label: string,
		testId: string,
		description?: string,
	) => (
		<Checkbox
			label={label}
			description={description}
			bold={false}
			checked={choices[name]}
			onChange={() => onChange({ [name]: !choices[name] })}
			data-testid={`export-to-language-${testId}`}
		/>
	);
	return (
		<>
			{isWrong && <Banner variant="danger">{error}</Banner>}
			<FormFieldContainer className={panesStyle}>
				<Pane label={`My ${exportMode}`} testId="export-to-language-export-from">
					{labelId => (
						<Code
							language="Shell"
							languageOptions={inputOptions}
							onChange={() => {}}
							className={codeStyle}
							aria-labelledby={labelId}
							data-testid="export-to-language-input"
						>
							{inputText}
						</Code>
					)}
				</Pane>
				<Pane label={`Exported ${exportMode}`} testId="export-to-language-export-to-label">
					{labelId => (
						<Code
							language={displayName}
							languageOptions={outputOptions}
							onChange={option => {
								// The menu's options carry no key, so it is looked up by display
								// name. A name that is not found changes nothing.
								const chosen = languages.find(({ displayName }) => displayName === option.displayName);
								if (chosen) onChange({ outputLanguage: chosen.key });
							}}
							onCopy={() =>
								dispatch(
									reportCopy({
										language: outputLanguage,
										with_import_statements: includeImports,
										with_drivers_syntax: includeDrivers,
										with_builders: useBuilders,
									}),
								)
							}
							className={codeStyle}
							aria-labelledby={labelId}
							data-testid="export-to-language-output"
						>
							{code}
						</Code>
					)}
				</Pane>
			</FormFieldContainer>
			<div className={boxesStyle}>
				{box('includeImports', 'Include Import Statements', 'include-imports')}
				{box(
					'includeDrivers',
					'Include Driver Syntax',
					'include-drivers',
					isPartial ? `Without it the code has only the ${main}.` : undefined,
				)}
				{outputLanguage === 'java' && exportMode !== 'Pipeline' && box('useBuilders', 'Use Builders', 'use-builders')}
			</div>
		</>
	);
}

function Pane({
	label,
	testId,
	children,
}: {
	label: string;
	testId: string;
	children: (labelId: string) => ReactNode;
}) {
	// Gives each pane its own label id, so that the two code blocks on the page are not named by
	// the same label. The children are a function because they need that id for aria-labelledby.
	const id = useId();
	return (
		<div className={paneStyle}>
			<Label id={`${id}-label`} htmlFor={id} data-testid={testId}>
				{label}
			</Label>
			{children(`${id}-label`)}
		</div>
	);
}

/** As it was typed when something is wrong with it: the error tells the place there. */
function getInputText(input: InputExpression, isWrong: boolean): string {
	// An input has either an aggregation or a filter as its main text; the other parts of a query
	// are not shown in this pane.
	const text = 'aggregation' in input ? input.aggregation : input.filter;
	try {
		return isWrong ? text : prettify(text, 'javascript-expression');
	} catch {
		// Text that cannot be formatted is shown unchanged instead of breaking the dialog.
		return text;
	}
}

/**
 * Filter and aggregation are missing here on purpose of describeError: their text is in view, so
 * their errors need no name in front.
 */
const fieldNames: Readonly<Record<string, string>> = {
	project: 'Project',
	sort: 'Sort',
	collation: 'Collation',
	hint: 'Index Hint',
	skip: 'Skip',
	limit: 'Limit',
	maxTimeMS: 'Max Time MS',
};

/** With the place in the text, and the text's name unless it is shown. */
function describeError(error: Error & { line?: number; column?: number; part?: string }): string {
	const { message, line, column = 0, part = '' } = error;
	const place = line === undefined ? '' : ` (line ${line}, column ${column + 1})`;
	return `${part in fieldNames ? `${fieldNames[part]}: ` : ''}${message}${place}`;
}

/** Either code or the reason why there is none. The transpilers are loaded when the first dialog opens. */
function useTranspiler(input: InputExpression, choices: Choices): { code: string; error?: string } {
	const uri = exportStore.useSelector(state => state.uri);
	const namespace = exportStore.useSelector(state => state.namespace);
	const isProtected = usePreference('protectConnectionStrings') ?? false;
	// The last result stays until the next one arrives, so the code does not flash empty at each
	// change of a choice.
	const [result, setResult] = useState<{ code: string; error?: string }>({ code: '' });
	useEffect(() => {
		// Translations may finish out of order. Each run of the effect has its own flag, so a slow
		// earlier one cannot overwrite the result of a later one.
		let isCurrent = true;
		const show = (result: { code: string; error?: string }) => isCurrent && setResult(result);
		// The module is loaded once and reused by later calls. The error handler stands at the end
		// of the chain, so it also reports a failure to load. The connection string passes through
		// maybeProtectConnectionString before the transpiler sees it.
		import('./translate')
			.then(({ runTranspiler }) =>
				runTranspiler(input, choices, { uri: maybeProtectConnectionString(isProtected, uri), namespace }),
			)
			.then(
				code => show({ code }),
				(error: Error) => show({ code: '', error: describeError(error) }),
			);
		// Runs before the next translation starts and when the component goes away. The running
		// work is not stopped; its result is just ignored.
		return () => {
			isCurrent = false;
		};
	}, [input, choices, uri, namespace, isProtected]);
	return result;
}
