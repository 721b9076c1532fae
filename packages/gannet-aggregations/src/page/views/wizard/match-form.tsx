/*
 * Builds a match condition as a tree of groups, each joining its conditions with $and or $or and
 * possibly holding further groups. The whole tree is kept in one place, the state of MatchForm. An
 * edit deep inside travels up through onChange: each level puts the changed child into a new copy
 * of its own group, until the root passes the new tree to useFormState.
 */
import { BsonTypeCaster } from '@gannet/bson-type-checker';
import {
	Button,
	css,
	Icon,
	IconButton,
	SegmentedControl,
	SegmentedControlOption,
	spacing,
	Tooltip,
} from '@gannet/gannet-components/page';
import { useId } from 'react';
import { describeMatch, type MatchCondition, type MatchGroup } from '../../wizard/bodies';
import { Choice, FieldCombobox, FormRow, RowList, TextField } from './form-parts';
import { type FormProps, useFormState } from './use-form-state';

/**
 * Counts for conditions and groups alike, in all match forms of the page. The ids serve as keys
 * for rendering, so the counter must only go up: a reused id could tie a new row to the state of a
 * removed one.
 */
let lastId = 0;

/**
 * A function and not a shared constant, because each condition needs its own id.
 */
const createCondition = (): MatchCondition => ({
	id: ++lastId,
	field: '',
	operator: '$eq',
	value: '',
	bsonType: 'String',
});

/**
 * A new group starts with one condition, so there is a row to fill in at once. The group takes its
 * id first: if lastId is 4, the group gets 5 and its condition 6.
 */
const createGroup = (): MatchGroup => ({
	id: ++lastId,
	logicalOperator: '$and',
	conditions: [createCondition()],
	nestedGroups: [],
});

export function MatchForm({ fields, onChange }: FormProps) {
	// createGroup runs again on each render, as it is part of the argument, and raises lastId each
	// time. Ids therefore have gaps; they need to be unique, not consecutive.
	const [{ group }, change] = useFormState({ group: createGroup() }, ({ group }) => describeMatch(group), onChange);
	return <MatchGroupForm fields={fields} group={group} level={0} onChange={group => change({ group })} />;
}

/**
 * Levels count from 0 for the outermost group, so three more can be nested, on levels 1 to 3. On
 * level 3 the check 3 >= 3 disables the button and enables its tooltip.
 */
const deepestLevel = 3;

const groupStyle = css({ display: 'grid', gap: spacing[300] });
const nestedStyle = css({ paddingLeft: spacing[400], borderLeft: '1px solid currentcolor' });
const headerStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });

interface MatchGroupFormProps extends Pick<FormProps, 'fields'> {
	group: MatchGroup;
	/** How many groups stand around this one. */
	level: number;
	onChange: (group: MatchGroup) => void;
	/**
	 * Left out for the outermost group, which therefore shows no remove button.
	 */
	onRemove?: () => void;
}

function MatchGroupForm({ fields, group, level, onChange, onRemove }: MatchGroupFormProps) {
	const { logicalOperator, conditions, nestedGroups } = group;
	// Completes partial changes to a whole group, which is what onChange expects. Switching a
	// group on level 2 to $or calls this function on level 2, then 1, then 0, each time with a new
	// nestedGroups array for the level above. Groups beside that path keep their identity.
	const change = (changes: Partial<MatchGroup>) => onChange({ ...group, ...changes });
	const conditionsId = useId();
	return (
		<div className={groupStyle} data-testid="match-group">
			<div className={headerStyle}>
				<SegmentedControl
					aria-label="How the conditions are joined"
					aria-controls={conditionsId}
					size="xsmall"
					value={logicalOperator}
					onChange={value => change({ logicalOperator: value as MatchGroup['logicalOperator'] })}
				>
					<SegmentedControlOption value="$and">AND</SegmentedControlOption>
					<SegmentedControlOption value="$or">OR</SegmentedControlOption>
				</SegmentedControl>
				<Tooltip
					enabled={level >= deepestLevel}
					trigger={
						<Button
							size="xsmall"
							aria-label="Add nested group"
							leftGlyph={<Icon glyph="Plus" />}
							disabled={level >= deepestLevel}
							onClick={() => change({ nestedGroups: [...nestedGroups, createGroup()] })}
						>
							Nested Group
						</Button>
					}
				>
					Gannet does not support more than three nested match conditions.
				</Tooltip>
				{onRemove && (
					<IconButton aria-label="Remove group" title="Remove group" onClick={onRemove}>
						<Icon glyph="Trash" />
					</IconButton>
				)}
			</div>
			<div id={conditionsId} data-wizard-start>
				<RowList
					rows={conditions}
					rowKey={({ id }) => id}
					createRow={createCondition}
					onChange={conditions => change({ conditions })}
					renderRow={(condition, edit) => <MatchConditionForm fields={fields} condition={condition} onChange={edit} />}
				/>
			</div>
			{nestedGroups.map((nested, index) => (
				<div key={nested.id} className={nestedStyle}>
					<MatchGroupForm
						fields={fields}
						group={nested}
						level={level + 1}
						onChange={group => change({ nestedGroups: nestedGroups.with(index, group) })}
						onRemove={() => change({ nestedGroups: nestedGroups.toSpliced(index, 1) })}
					/>
				</div>
			))}
		</div>
	);
}

const operators = { $eq: '=', $ne: '!=', $gt: '>', $gte: '>=', $lt: '<', $lte: '<=' };

/** Types that can't be written into a line of text. */
const otherTypes = ['Array', 'Binary', 'Code', 'MaxKey', 'MinKey', 'Object', 'BSONSymbol', 'BSONRegExp', 'Timestamp'];
/**
 * Maps each remaining castable type to itself, since the name that is stored is also the text that
 * the user reads.
 */
const types = Object.fromEntries(
	BsonTypeCaster.castableTypes()
		.filter(type => !otherTypes.includes(type))
		.map(type => [type, type]),
);

const operatorStyle = css({ width: 80 });
const typeStyle = css({ width: 120 });

interface MatchConditionFormProps extends Pick<FormProps, 'fields'> {
	condition: MatchCondition;
	onChange: (changes: Partial<MatchCondition>) => void;
}

/**
 * Passes on only the properties that change; RowList merges them into the condition, so the id
 * stays the same.
 */
function MatchConditionForm({ fields, condition, onChange: change }: MatchConditionFormProps) {
	// bsonType can be a type that the select does not offer, such as Array taken over from a known
	// field. The select then shows no choice, while the condition keeps the type until another is
	// picked.
	const { field, operator, value, bsonType } = condition;
	return (
		<FormRow>
			<FieldCombobox
				fields={fields}
				value={field}
				onChange={name => {
					// Choosing the same field again must not reset a type that the user has picked
					// by hand.
					if (name === field) return;
					const type = fields.find(known => known.name === name)?.type;
					// A known field brings its own type, so one listed as Int32 sets bsonType to
					// Int32. For a typed name that is not in the list, or a field without a type,
					// the type is derived from the current value. Name and type go into one
					// change, as a second call would start from the old row.
					change({ field: name, bsonType: type ?? BsonTypeCaster.type(value) });
				}}
			/>
			<Choice
				className={operatorStyle}
				label="Select an operator"
				options={operators}
				value={operator}
				onChange={operator => change({ operator })}
			/>
			<TextField label="Expected value" value={value} onChange={value => change({ value })} />
			<Choice
				className={typeStyle}
				label="Select a type"
				options={types}
				value={bsonType in types ? bsonType : ''}
				onChange={bsonType => change({ bsonType })}
			/>
		</FormRow>
	);
}
