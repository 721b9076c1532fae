/*
 * Shows the controls above the rules: a button that generates them, and selects for the action and
 * the level. The selects have no state of their own: they show what the store holds and dispatch
 * each choice, which changes the edited rules but saves nothing. What is on offer depends on a
 * preference and on the version of the server.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import { Button, css, InlineInfoLink, Label, Option, Select, spacing, Tooltip } from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { isVersionAtLeast } from '@gannet/gannet-utils';
import { useId } from 'react';
import { generateValidationRules } from '../state/generation';
import { validationStore } from '../state/store';
import { isEmptyValidator } from '../state/validator-text';

const { useDispatch, useSelector } = validationStore;

const toolbarStyle = css({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: spacing[400] });
/**
 * The automatic margin moves the selects to the right end, also when the generate button isn't
 * there.
 */
const choicesStyle = css({ display: 'flex', flexWrap: 'wrap', gap: spacing[400], marginLeft: 'auto' });
const choiceStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100] });
const selectStyle = css({ width: 150 });

/**
 * The values go to the server as they are, and the texts are only for display.
 */
const levels = [
	{ value: 'off', text: 'Off' },
	{ value: 'moderate', text: 'Moderate' },
	{ value: 'strict', text: 'Strict' },
];
const actions = [
	{ value: 'warn', text: 'Warning' },
	{ value: 'error', text: 'Error' },
];
/**
 * Kept apart from the other actions because it is added only for servers that know it.
 */
const errorAndLog = { value: 'errorAndLog', text: 'Error and Log', testId: 'validation-action-option-error-and-log' };

/**
 * Compares with the first release candidate, since a prerelease such as 8.1.0-rc.1 sorts before
 * 8.1.0 and would otherwise be left out.
 */
const canLogErrors = (version: string) => isVersionAtLeast(version, '8.1.0-rc.0', false);

/** How rules are made, and what happens to documents that break them. */
export function RulesToolbar({ isEditing }: { isEditing: boolean }) {
	const dispatch = useDispatch();
	// The same preference decides in `readRules` whether a collection without rules starts with
	// the template.
	const canGenerate = usePreference('enableExportSchema');
	const serverVersion = useSelector(state => state.serverVersion);
	const { validationAction, validationLevel } = useSelector(state => state.validation);
	return (
		<div className={toolbarStyle}>
			{canGenerate && <GenerateButton />}
			<div className={choicesStyle}>
				<Choice
					label="Action"
					help="More information on validation actions"
					href={makerPage('/docs/manual/reference/command/collMod/#std-option-validationAction')}
					data-testid="validation-action-selector"
					disabled={!isEditing}
					value={validationAction}
					options={canLogErrors(serverVersion) ? [...actions, errorAndLog] : actions}
					onChange={action =>
						dispatch({
							type: 'gannet-schema-validation/validation/ValidationActionChanged',
							validationAction: action,
						})
					}
				/>
				<Choice
					label="Level"
					help="More information on validation levels"
					href={makerPage('/docs/manual/reference/command/collMod/#std-option-validationLevel')}
					data-testid="validation-level-selector"
					disabled={!isEditing}
					value={validationLevel}
					options={levels}
					onChange={level =>
						dispatch({ type: 'gannet-schema-validation/validation/ValidationLevelChanged', validationLevel: level })
					}
				/>
			</div>
		</div>
	);
}

/**
 * Can be used only while the editor is empty, so generated rules overwrite nothing the user wrote.
 * The tooltip gives that reason and is therefore enabled just when the button is disabled.
 */
function GenerateButton() {
	const dispatch = useDispatch();
	// The selector gives a boolean, so typing renders the button again only when the text becomes
	// empty or stops being so. A text with nothing but a comment isn't empty.
	const isEmpty = useSelector(({ validation }) => isEmptyValidator(validation.validator));
	const isGenerating = useSelector(state => state.rulesGeneration.isInProgress);
	return (
		<Tooltip
			enabled={!isEmpty}
			trigger={
				<Button
					size="small"
					disabled={!isEmpty}
					isLoading={isGenerating}
					data-testid="generate-rules-button"
					onClick={() => void dispatch(generateValidationRules())}
				>
					Generate rules
				</Button>
			}
		>
			Clear existing rules before generating new ones
		</Tooltip>
	);
}

interface ChoiceProps {
	label: string;
	/** Names the link to `href`. */
	help: string;
	href: string;
	/**
	 * The optional `testId` ends up on the single option, whereas `data-testid` belongs to the
	 * whole select.
	 */
	options: readonly { value: string; text: string; testId?: string }[];
	value: string;
	disabled: boolean;
	onChange: (value: string) => void;
	'data-testid': string;
}

/**
 * Whatever isn't taken out by name goes on to `Select`: the value, `disabled`, `onChange` and the
 * test id. A property added to `ChoiceProps` gets there too unless it is named here.
 */
function Choice({ label, help, href, options, ...select }: ChoiceProps) {
	// Both selects are on the page together, so fixed ids would clash. The label uses this id and
	// the select the same one with `-select`, which lets each refer to the other.
	const id = useId();
	return (
		<div className={choiceStyle}>
			<Label id={id} htmlFor={`${id}-select`}>
				{label}
			</Label>
			<InlineInfoLink aria-label={help} href={href} />
			<Select
				{...select}
				id={`${id}-select`}
				aria-labelledby={id}
				size="xsmall"
				allowDeselect={false}
				className={selectStyle}
			>
				{options.map(({ value, text, testId }) => (
					<Option key={value} value={value} data-testid={testId}>
						{text}
					</Option>
				))}
			</Select>
		</div>
	);
}
