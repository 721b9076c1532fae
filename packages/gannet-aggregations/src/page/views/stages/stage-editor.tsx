/*
 * Edits the body of one stage and shows its syntax and server errors. The text lives in the store:
 * each change is dispatched and comes back as the card's value, while the component itself
 * remembers only whether errors may be told yet and which value was last reported. Leaving the
 * editor moves both of these on. Completions come from a function that is made for the stage's
 * operator and the known fields.
 */
import { Banner, css, spacing, useRequiredURLSearchParams } from '@gannet/gannet-components/page';
import { CodemirrorMultilineEditor, createStageAutocompleter, type EditorHandle } from '@gannet/gannet-editor/page';
import { useAutocompleteFields } from '@gannet/gannet-field-store/page';
import { type ComponentProps, type Ref, useMemo, useRef, useState } from 'react';
import type { PipelineParserError } from '../../pipeline/pipeline-parser-error';
import type { StageItem } from '../../state/cards';
import { changeStageValue, reportStageEdit } from '../../state/stage-editor';
import { aggregationsStore } from '../../state/store';
import { EditorWithErrors } from '../editor-with-errors';
import { markErrors } from '../mark-errors';

const columnStyle = css({ display: 'flex', flexDirection: 'column', height: '100%' });
const editorStyle = css({ flex: '1 1 auto', height: 'auto' });
const bannersStyle = css({ display: 'grid', gap: spacing[200], padding: spacing[200] });
const titleStyle = css({ fontWeight: 'bold' });

interface StageEditorProps {
	card: StageItem;
	elementId: string;
	/** What keys do here. */
	commands: ComponentProps<typeof CodemirrorMultilineEditor>['commands'];
	ref: Ref<EditorHandle>;
}

/** The body of a stage, and what is wrong with it. */
export function StageEditor({ card, elementId, commands, ref }: StageEditorProps) {
	const { id, value, stageOperator, empty } = card;
	const dispatch = aggregationsStore.useDispatch();
	// An empty card is treated as free of errors, so a stage that was just added shows no banner.
	const syntaxError = empty ? null : card.syntaxError;
	const serverError = empty ? null : card.serverError;
	// The value at mounting counts as reported, so merely visiting the editor reports nothing. It
	// is a ref because changing it needn't draw anything.
	const reported = useRef(value);
	// A mistake is told once something was written: whoever has just chosen an operator hasn't forgotten the value.
	const [isBegun, setIsBegun] = useState(value !== '');
	// Only the message given to the wrapper waits for isBegun. The banners below appear at once
	// and can show both errors, while here the syntax error goes before the server's.
	return (
		<EditorWithErrors className={columnStyle} error={isBegun ? (syntaxError ?? serverError)?.message : undefined}>
			<CodemirrorMultilineEditor
				ref={ref}
				className={editorStyle}
				id={elementId}
				commands={commands}
				aria-label={`Body of stage ${card.idxInPipeline + 1}`}
				text={value}
				onChangeText={text => dispatch(changeStageValue(id, text))}
				annotations={useMemo(() => markErrors(syntaxError ? [syntaxError] : []), [syntaxError])}
				completer={useStageCompleter(stageOperator)}
				onBlur={() => {
					// This comes before the early return, so leaving an empty editor is enough for
					// its error to be told from then on.
					setIsBegun(true);
					// One report is made for each visit that changed something, not for each key.
					// Going from A to B reports once, leaving again with B doesn't, and going back
					// to A reports again. An emptied body is never reported.
					if (!value || value === reported.current) return;
					reported.current = value;
					dispatch(reportStageEdit(id));
				}}
			/>
			{(syntaxError || serverError) && (
				<div className={bannersStyle}>
					{syntaxError && (
						<Banner variant="warning" role="note">
							<div className={titleStyle}>{syntaxError.message}</div>
							{describe(card, syntaxError)}
						</Banner>
					)}
					{serverError && (
						<Banner variant="danger" role="note">
							{serverError.message}
						</Banner>
					)}
				</div>
			)}
		</EditorWithErrors>
	);
}

function describe({ stageOperator, value }: StageItem, { message }: PipelineParserError | Error): string | undefined {
	// The missing operator is named before the missing value, as both may be absent. If neither
	// is, the parser's own message remains and undefined is returned, because the banner already
	// has that message as its title.
	const text = !stageOperator ? 'Stage operator is required' : !value ? 'Stage value can not be empty' : message;
	return text === message ? undefined : text;
}

/** Made at the first completion: a pipeline may have many stages. */
function useStageCompleter(stageOperator: string) {
	const serverVersion = aggregationsStore.useSelector(state => state.serverVersion);
	const fields = useAutocompleteFields(aggregationsStore.useSelector(state => state.namespace));
	const { utmSource, utmMedium } = useRequiredURLSearchParams();
	// The outer function keeps its identity while its inputs are the same, so the editor isn't
	// handed a new completer at each key. When one of them changes, a new closure begins with
	// complete unset, and the next completion builds from the new values.
	return useMemo(() => {
		type Completer = ReturnType<typeof createStageAutocompleter>;
		let complete: Completer | undefined;
		const completer: Completer = context => {
			complete ??= createStageAutocompleter({ serverVersion, stageOperator, fields, utmSource, utmMedium });
			return complete(context);
		};
		return completer;
	}, [serverVersion, stageOperator, fields, utmSource, utmMedium]);
}
