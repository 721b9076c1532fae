/*
 * Shows the rules of a collection in a code editor, with a toolbar above and buttons below that
 * depend on whether the user is reading or editing. Each change of the text goes to the store at
 * once, while clearing the samples and telemetry wait for a pause in the typing. Applying asks for
 * confirmation and then hands over to `saveValidation`, which takes the rules from the store and
 * not from this component.
 */
import {
	Banner,
	Button,
	css,
	Icon,
	KeylineCard,
	SpinLoader,
	showConfirmation,
	spacing,
} from '@gannet/gannet-components/page';
import { placeNamespace, useConnectionInfo, useConnectionTelemetry } from '@gannet/gannet-connections/page';
import {
	CodemirrorMultilineEditor,
	createValidationAutocompleter,
	type EditorHandle,
} from '@gannet/gannet-editor/page';
import { useAutocompleteFields } from '@gannet/gannet-field-store/page';
import debounce from 'lodash/debounce';
import { type RefObject, useEffect, useMemo, useState } from 'react';
import { cancelValidation } from '../state/generation';
import { saveValidation } from '../state/rules';
import { validationStore } from '../state/store';
import { readValidator } from '../state/validator-text';
import { RulesToolbar } from './rules-toolbar';
import { useIsEditable } from './use-is-editable';

const { useDispatch, useSelector } = validationStore;

/** Long rules scroll between what belongs to them, unless the window is too low for that. */
const cardStyle = css({
	display: 'flex',
	flexDirection: 'column',
	flex: 'none',
	gap: spacing[400],
	boxSizing: 'border-box',
	maxHeight: `max(calc(100cqh - ${2 * spacing[400]}px), 400px)`,
	padding: spacing[400],
});
/**
 * Without `minHeight: 0` a flex item doesn't shrink below its content, so long rules would
 * overflow the card instead of scrolling.
 */
const textStyle = css({ minHeight: 0, overflow: 'auto' });
const footerStyle = css({
	display: 'flex',
	flexWrap: 'wrap',
	alignItems: 'center',
	justifyContent: 'flex-end',
	gap: spacing[200],
});
/**
 * The automatic margin keeps the message at the left while the buttons stay at the right.
 */
const messageStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100], marginRight: 'auto' });

/** The rules as text. They can be changed once the user has asked for that. */
export function RulesEditor({ editor }: { editor: RefObject<EditorHandle | null> }) {
	const dispatch = useDispatch();
	const isEditable = useIsEditable();
	// Nothing is typed into what is being saved, or about to be replaced.
	const isBusy = useSelector(({ validation, rulesGeneration }) => validation.isSaving || rulesGeneration.isInProgress);
	const isEditingEnabled = useSelector(state => state.editMode.isEditingEnabledByUser);
	// Needs the permission, the user's request and nothing under way. The footer below looks only
	// at the first two, so it stays in place during a save.
	const isEditing = isEditable && isEditingEnabled && !isBusy;
	const { validator, syntaxError, error } = useSelector(state => state.validation);
	const serverVersion = useSelector(state => state.serverVersion);
	const fields = useAutocompleteFields(useSelector(state => state.namespace));
	const completer = useMemo(() => createValidationAutocompleter({ fields, serverVersion }), [fields, serverVersion]);
	const handlePause = useEditingPause();
	// A syntax error goes first, as it concerns the text on the screen now; an error from the
	// server shows once the text can be read.
	const shownError = syntaxError ?? error;
	return (
		<KeylineCard className={cardStyle} data-testid="validation-editor">
			<RulesToolbar isEditing={isEditing} />
			<div className={textStyle}>
				<CodemirrorMultilineEditor
					ref={editor}
					id="validation-code-editor"
					data-testid="validation-code-editor"
					aria-label="Validation rules"
					text={validator}
					onChangeText={text => {
						// A report of the text that the store already has is no edit. A template,
						// for instance, is shown with `isChanged: false`; dispatching it again
						// would compare it with `{}` and mark it as changed.
						if (text === validator) return;
						dispatch({ type: 'gannet-schema-validation/validation/ValidatorChanged', validator: text });
						handlePause(text);
					}}
					readOnly={!isEditing}
					formattable={isEditing}
					completer={completer}
					minLines={16}
				/>
			</div>
			{shownError && <Banner variant="danger">{shownError.message}</Banner>}
			{isEditable && (isEditingEnabled ? <EditingFooter /> : <ReadingFooter onEdit={() => editor.current?.focus()} />)}
		</KeylineCard>
	);
}

/** Gives what to call after each change: what goes with the text follows when the user pauses. */
function useEditingPause() {
	const dispatch = useDispatch();
	const track = useConnectionTelemetry();
	// Created once through the state initializer. A new debounced function on each render would
	// have its own timer, and every keystroke would get through after 750 ms.
	const [handlePause] = useState(() =>
		debounce((text: string) => {
			// The samples were found for the earlier text, so they no longer show what the rules
			// do.
			dispatch({ type: 'validation/namespace/CLEAR_SAMPLE_DOCUMENTS' });
			// Passed as a function, which leaves it to `track` when the text is parsed. Rules
			// under `$jsonSchema` give true; a text that can't be read gives false.
			const hasSchema = () => {
				const read = readValidator(text);
				return { json_schema: 'validator' in read && '$jsonSchema' in read.validator };
			};
			track('Schema Validation Edited', hasSchema);
		}, 750),
	);
	// Drops a call that is still waiting when the editor goes away, so nothing is dispatched or
	// tracked after that.
	useEffect(() => () => handlePause.cancel(), [handlePause]);
	return handlePause;
}

/**
 * Focusing is left to the parent, which holds the handle of the editor.
 */
function ReadingFooter({ onEdit }: { onEdit: () => void }) {
	const dispatch = useDispatch();
	return (
		<div className={footerStyle}>
			<Button
				variant="primaryOutline"
				size="small"
				leftGlyph={<Icon glyph="Edit" />}
				data-testid="enable-edit-validation-button"
				onClick={() => {
					dispatch({ type: 'validation/edit-mode/ENABLE_EDIT_RULES' });
					onEdit();
				}}
			>
				Edit rules
			</Button>
		</div>
	);
}

/**
 * Offers Cancel throughout and Apply only once there is something to apply.
 */
function EditingFooter() {
	const dispatch = useDispatch();
	const place = placeNamespace(
		useSelector(state => state.namespace),
		useConnectionInfo().title,
	);
	// Apply is disabled while there is a syntax error, for which `saveValidation` would return
	// without a word.
	const { isChanged, isSaving, syntaxError } = useSelector(state => state.validation);
	// When rules are both generated and changed, the message about the generated ones wins.
	// Generation in progress blocks Apply but not Cancel.
	const { isGenerated, isInProgress } = useSelector(state => state.rulesGeneration);
	// This question comes with every apply. `saveValidation` may ask a second one, when the rules
	// were changed elsewhere since the edit began.
	const apply = async () => {
		const isConfirmed = await showConfirmation({
			title: 'Are you sure you want to apply these validation rules?',
			description: `These rules will be enforced on updates & inserts of your document. Please make sure you have reviewed the rules before applying them. They are for ${place}.`,
		});
		// The promise can be left alone because a failed save is put into the state and shown in
		// the banner.
		if (isConfirmed) void dispatch(saveValidation());
	};
	return (
		<div className={footerStyle}>
			{(isGenerated || isChanged) && (
				<span className={messageStyle} data-testid="validation-action-message">
					<Icon glyph={isGenerated ? 'Checkmark' : 'InfoWithCircle'} role="presentation" />
					{isGenerated
						? ' Rules generated. Please review before applying.'
						: ' Rules are modified & not applied. Please review before applying.'}
				</span>
			)}
			<Button
				size="small"
				disabled={isSaving}
				data-testid="cancel-validation-button"
				onClick={() => dispatch(cancelValidation())}
			>
				Cancel
			</Button>
			{isChanged && (
				<Button
					variant="primary"
					size="small"
					disabled={Boolean(syntaxError) || isSaving || isInProgress}
					leftGlyph={isSaving ? <SpinLoader title="Updating validation…" /> : undefined}
					data-testid="update-validation-button"
					onClick={apply}
				>
					Apply
				</Button>
			)}
		</div>
	);
}
