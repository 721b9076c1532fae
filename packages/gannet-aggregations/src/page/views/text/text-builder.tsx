/*
 * Lets the user edit the pipeline as one text, with the preview beside it when automatic preview
 * is on. Edits are dispatched as they are typed; the parsed errors and server errors then come
 * back from the store and are shown both in the editor and below it. Leaving the editor reports
 * the edit once for each changed text.
 */
import {
	css,
	ErrorSummary,
	KeylineCard,
	spacing,
	useRequiredURLSearchParams,
	WarningSummary,
} from '@gannet/gannet-components/page';
import { CodemirrorMultilineEditor, createAggregationAutocompleter } from '@gannet/gannet-editor/page';
import { useAutocompleteFields } from '@gannet/gannet-field-store/page';
import { useMemo, useRef } from 'react';
import { aggregationsStore } from '../../state/store';
import { changePipelineText, reportTextEdit } from '../../state/text-editor';
import { EditorWithErrors } from '../editor-with-errors';
import { markErrors } from '../mark-errors';
import { ResizableColumn } from '../resizable-column';
import { useRunKey } from '../use-run-key';
import { PipelinePreview } from './pipeline-preview';

const { useDispatch, useSelector } = aggregationsStore;

const frameStyle = css({ height: '100%', boxSizing: 'border-box', padding: `0 ${spacing[400]}px ${spacing[400]}px` });
const cardStyle = css({ position: 'relative', display: 'flex', boxSizing: 'border-box', minHeight: '100%' });
const editorStyle = css({ flex: 1, minWidth: 0, padding: spacing[200] });
const errorsStyle = css({ paddingTop: spacing[200] });

/** The pipeline as one text, and what it gives. */
export function TextBuilder() {
	// The editor sits at a different place in the tree in the two layouts, so switching the
	// preview on or off mounts it anew. Text survives this because it lives in the store, while
	// the editor's local state starts over.
	const autoPreview = useSelector(state => state.options.autoPreview);
	return (
		<div className={frameStyle} data-testid="text-builder">
			<KeylineCard className={cardStyle}>
				{autoPreview ? (
					<>
						<ResizableColumn initialWidth="50%" minWidth={220} maxWidth="70%" title="Width of the editor">
							<PipelineTextEditor />
						</ResizableColumn>
						<PipelinePreview />
					</>
				) : (
					<PipelineTextEditor />
				)}
			</KeylineCard>
		</div>
	);
}

function PipelineTextEditor() {
	const dispatch = useDispatch();
	// Serves as the React key of the editor: a new number discards the old editor with its
	// internal state, while typing leaves the number alone and the editor in place.
	const pipelineNumber = useSelector(state => state.textEditor.pipelineNumber);
	const text = useSelector(state => state.textEditor.pipelineText);
	const syntaxErrors = useSelector(state => state.textEditor.syntaxErrors);
	// An error of the text's own preview comes first; one from running the output stage is shown
	// only when there is no other.
	const serverError = useSelector(({ textEditor, outputStage }) => textEditor.serverError ?? outputStage.serverError);
	const serverVersion = useSelector(state => state.serverVersion);
	const fields = useAutocompleteFields(useSelector(state => state.namespace));
	const { utmSource, utmMedium } = useRequiredURLSearchParams();
	// A new completer is built only when one of its inputs changes, not on each keystroke.
	const completer = useMemo(
		() => createAggregationAutocompleter({ serverVersion, fields, utmSource, utmMedium }),
		[serverVersion, fields, utmSource, utmMedium],
	);
	// Holds the text that was last reported, starting with the one present at mounting. Being a
	// ref, it can change without a render.
	const reported = useRef(text);
	// Syntax errors take precedence: as long as there is one, the server error is not displayed,
	// neither in the wrapper's `error` nor in the summary. The hooks called inside the props are
	// still run on every render, so they must stay outside any condition.
	return (
		<EditorWithErrors className={editorStyle} error={syntaxErrors[0]?.message ?? serverError?.message}>
			<CodemirrorMultilineEditor
				key={pipelineNumber}
				id="pipeline-text-editor"
				aria-label="Pipeline"
				commands={useRunKey()}
				minLines={16}
				text={text}
				onChangeText={text => dispatch(changePipelineText(text))}
				annotations={useMemo(() => markErrors(syntaxErrors), [syntaxErrors])}
				completer={completer}
				onBlur={() => {
					// Blurring without a change reports nothing, and neither does an empty text.
					// Going from "a" to "b" reports once; leaving the editor again with "b" does
					// not.
					if (!text || text === reported.current) return;
					reported.current = text;
					dispatch(reportTextEdit());
				}}
			/>
			{(syntaxErrors.length > 0 || serverError) && (
				<div className={errorsStyle} data-testid="pipeline-text-errors">
					{syntaxErrors.length > 0 ? (
						<WarningSummary role="note" warnings={syntaxErrors.map(({ message }) => message)} />
					) : (
						<ErrorSummary role="note" errors={serverError?.message ?? ''} />
					)}
				</div>
			)}
		</EditorWithErrors>
	);
}
