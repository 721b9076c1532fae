/*
 * Draws the options of the create-index form that aren't its fields, as checkboxes and as
 * collapsible inputs. The state of each option lies in the store under `createIndex.options`,
 * keyed by its name; the components keep none of it themselves. `OptionFields` lists the options,
 * `CheckboxOption` and `InputOption` draw them, and both go through `useOption` to read an option
 * and to dispatch what the user does with it. Typed text goes to the store as it is, without being
 * parsed or checked here. Two options appear only under a condition: one needs a certain server
 * version, the other support for rolling builds.
 */
import {
	Checkbox,
	CollapsibleFieldSet,
	css,
	FormFieldContainer,
	Label,
	Link,
	spacing,
	TextInput,
} from '@gannet/gannet-components/page';
import { CodemirrorMultilineEditor } from '@gannet/gannet-editor/page';
import { isVersionAtLeast } from '@gannet/gannet-utils';
import type { ReactNode } from 'react';
import type { OptionName } from '../../state/index-options';
import { indexesStore } from '../../state/store';
import { indexDocs } from '../index-docs';
import { columnstoreVersion } from './field-lines';

const editorStyle = css({ border: '1px solid', borderRadius: 6, padding: spacing[100], overflow: 'hidden' });

interface OptionProps {
	name: OptionName;
	label: string;
	description: ReactNode;
}

/**
 * Joins the stored state of one option with callbacks already bound to its name, so that the
 * components needn't know the actions. Changing the value and switching the option on or off are
 * separate actions: `toggle` sends no value, and `change` says nothing of whether the option is
 * on.
 */
function useOption(name: OptionName) {
	const dispatch = indexesStore.useDispatch();
	return {
		...indexesStore.useSelector(state => state.createIndex.options[name]),
		// Checkboxes send a boolean here and inputs send text, so whoever reads the stored value
		// has to know which kind of option it belongs to.
		change: (value: string | boolean) => dispatch({ type: 'gannet-indexes/create-index/option-changed', name, value }),
		toggle: (enabled: boolean) => dispatch({ type: 'gannet-indexes/create-index/option-toggled', name, enabled }),
	};
}

function CheckboxOption({ name, label, description }: OptionProps) {
	// A checkbox has no switch besides itself: its boolean value is the whole answer, and
	// `enabled` isn't looked at. The strict comparison with `true` below means that a value of
	// text, even a filled one, shows as unchecked.
	const { value, change } = useOption(name);
	return (
		<FormFieldContainer>
			<Checkbox
				checked={value === true}
				onChange={({ target }) => change(target.checked)}
				label={<Label as="span">{label}</Label>}
				description={description}
				data-testid={`index-option-${name}`}
			/>
		</FormFieldContainer>
	);
}

interface InputOptionProps extends OptionProps {
	/**
	 * Decides which control is drawn. The first two get a single-line input, the last two an
	 * editor that takes the kind itself as its language, so a new kind has to be a language the
	 * editor knows or be added to the condition in `InputOption`. A number differs from text only
	 * in the keyboard it asks for: typing 3600 stores the string "3600".
	 */
	kind: 'text' | 'number' | 'json' | 'javascript-expression';
	/** Stands above the input. */
	inputLabel?: string;
	/**
	 * Reaches the single-line input alone; the editor kinds ignore it.
	 */
	optional?: boolean;
}

/** What was typed stays there while the option is off. */
function InputOption({ name, label, description, kind, inputLabel, optional }: InputOptionProps) {
	const { value, enabled, change, toggle } = useOption(name);
	return (
		<CollapsibleFieldSet
			label={label}
			description={description}
			toggled={enabled}
			onToggle={toggle}
			data-testid={`index-option-${name}`}
		>
			{kind === 'text' || kind === 'number' ? (
				<TextInput
					inputMode={kind === 'number' ? 'numeric' : undefined}
					label={inputLabel}
					aria-label={inputLabel ? undefined : label}
					optional={optional}
					value={String(value)}
					spellCheck={false}
					onChange={({ currentTarget }) => change(currentTarget.value)}
				/>
			) : (
				<div className={editorStyle}>
					<CodemirrorMultilineEditor
						aria-label={label}
						language={kind}
						isField
						minLines={5}
						text={String(value)}
						onChangeText={change}
						copyable={false}
					/>
				</div>
			)}
		</CollapsibleFieldSet>
	);
}

/** Everything about an index beside its fields. */
export function OptionFields() {
	// The columnstore input is left out below this version. Only its drawing depends on the check;
	// the entry in the store isn't touched.
	const hasColumnstore = isVersionAtLeast(
		indexesStore.useSelector(state => state.serverVersion),
		columnstoreVersion,
	);
	return (
		<>
			<CheckboxOption
				name="unique"
				label="Create unique index"
				description="A unique index ensures that the indexed fields do not store duplicate values; i.e. enforces uniqueness for the indexed fields."
			/>
			<InputOption
				name="name"
				kind="text"
				optional
				label="Index name"
				description="Enter the name of the index to create, or leave blank to have VeltoDB create a default name for the index."
			/>
			<InputOption
				name="expireAfterSeconds"
				kind="number"
				inputLabel="seconds"
				label="Create TTL"
				description="TTL indexes are special single-field indexes that VeltoDB can use to automatically remove documents from a collection after a certain amount of time or at a specific clock time."
			/>
			<InputOption
				name="partialFilterExpression"
				kind="json"
				label="Partial Filter Expression"
				description="Partial indexes only index the documents in a collection that meet a specified filter expression."
			/>
			<InputOption
				name="wildcardProjection"
				kind="json"
				label="Wildcard Projection"
				description="Wildcard indexes support queries against unknown or arbitrary fields."
			/>
			<InputOption
				name="collation"
				kind="javascript-expression"
				label="Use Custom Collation"
				description="Collation allows users to specify language-specific rules for string comparison, such as rules for lettercase and accent marks."
			/>
			{hasColumnstore && (
				<InputOption
					name="columnstoreProjection"
					kind="json"
					label="Columnstore Projection (Preview)"
					description="Columnstore indexes support queries against unknown or arbitrary fields."
				/>
			)}
			<CheckboxOption
				name="sparse"
				label="Create sparse index"
				description="Sparse indexes only contain entries for documents that have the indexed field, even if the index field contains a null value. The index skips over any document that is missing the indexed field."
			/>
			<RollingOption />
		</>
	);
}

function RollingOption() {
	const isSupported = indexesStore.useSelector(state => state.isRollingBuildSupported);
	// Stands after the selector because hooks have to run in the same order at every render.
	if (!isSupported) return null;
	return (
		<CheckboxOption
			name="buildInRollingProcess"
			label="Build in rolling process"
			description={
				<>
					Building an index in a rolling fashion reduces the resiliency of your cluster and increases index build times.
					We only recommend using rolling index builds when regular index builds do not meet your needs.{' '}
					<Link href={indexDocs.rollingBuild} target="_blank">
						Learn More
					</Link>
				</>
			}
		/>
	);
}
