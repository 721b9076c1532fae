/*
 * Edits the name, the two ends and the cardinalities of one relationship, or deletes it. Each
 * input builds a complete new relationship from the one in its props and dispatches it, and the
 * changed one comes back through the props. Only the name has a local draft, so that typing
 * doesn't make an edit for each key. The ends are a pair, and a place of 0 or 1 tells each input
 * which of them it reads and replaces.
 */
import type { DiagramModel, Relationship, RelationshipEnd } from '@gannet/data-model-log';
import {
	Accordion,
	Button,
	Combobox,
	ComboboxOption,
	css,
	Icon,
	Option,
	palette,
	Select,
	spacing,
	TextInput,
	useDarkMode,
} from '@gannet/gannet-components/page';
import { Namespace } from '@gannet/veltodb-ns';
import { useEffect, useRef, useState } from 'react';
import { getFieldPaths } from '../../node-fields';
import { deleteRelationship, updateRelationship } from '../state/diagram';
import { dataModelingStore } from '../state/store';

const sectionStyle = css({ display: 'grid', gap: spacing[400], padding: `${spacing[200]}px 0 ${spacing[600]}px` });
const deleteStyle = css({ justifySelf: 'start' });

/** Everything about one relationship. What the user chooses is in the diagram at once. */
export function RelationshipPanel({ relationship, model }: { relationship: Relationship; model: DiagramModel }) {
	const dispatch = dataModelingStore.useDispatch();
	const { id, name = '' } = relationship;
	return (
		<>
			<Accordion text="RELATIONSHIP" defaultOpen>
				<div className={sectionStyle}>
					<NameInput name={name} onChange={name => dispatch(updateRelationship({ ...relationship, name }))} />
					<Button
						size="small"
						variant="dangerOutline"
						leftGlyph={<Icon glyph="Trash" />}
						className={deleteStyle}
						onClick={() => dispatch(deleteRelationship(id))}
					>
						Delete reference
					</Button>
				</div>
			</Accordion>
			<Accordion text="CONFIGURATION" defaultOpen>
				<div className={sectionStyle}>
					<EndInputs place={0} relationship={relationship} model={model} />
					<EndInputs place={1} relationship={relationship} model={model} />
					<CardinalityInput place={0} relationship={relationship} />
					<CardinalityInput place={1} relationship={relationship} />
				</div>
			</Accordion>
		</>
	);
}

/** The name is stored when the user leaves the field, also when that is by closing it with all that is around. */
function NameInput({ name, onChange }: { name: string; onChange: (name: string) => void }) {
	// Undefined means that there is no draft, and the field shows the stored name, also when that
	// changes from elsewhere.
	const [typed, setTyped] = useState<string>();
	// Holds the latest way to store the draft, for the cleanup below that is created only once.
	const store = useRef(() => {});
	// Without a dependency list this runs after every render, so the function knows the current
	// draft, name and callback. A draft equal to the stored name makes no edit.
	useEffect(() => {
		store.current = () => {
			if (typed !== undefined && typed !== name) onChange(typed);
		};
	});
	// The cleanup runs only on unmounting. It must go through the ref, as a function captured at
	// the first render would see no draft: with "a" stored and "ab" typed, closing the panel
	// stores "ab".
	useEffect(() => () => store.current(), []);
	return (
		<TextInput
			label="Name"
			sizeVariant="small"
			value={typed ?? name}
			onChange={({ currentTarget }) => setTyped(currentTarget.value)}
			onBlur={() => {
				// Dropping the draft afterwards shows the stored name again and keeps a later
				// unmount from storing the same text twice.
				store.current();
				setTyped(undefined);
			}}
		/>
	);
}

/**
 * The index is the place of the end, so the order must stay as it is.
 */
const endNames = ['Local', 'Foreign'] as const;

interface EndProps {
	/** 0 is the local end, 1 the foreign one. */
	place: 0 | 1;
	relationship: Relationship;
}

/**
 * Returns a function that merges a change into one end and leaves the other as it was. For place 1
 * and a cardinality of 100, the pair becomes the local end unchanged and the foreign end with 100.
 */
function useChangeEnd({ place, relationship }: EndProps) {
	const dispatch = dataModelingStore.useDispatch();
	return (change: Partial<RelationshipEnd>) => {
		const [local, foreign] = relationship.relationship;
		const ends =
			place === 0 ? ([{ ...local, ...change }, foreign] as const) : ([local, { ...foreign, ...change }] as const);
		dispatch(updateRelationship({ ...relationship, relationship: ends }));
	};
}

/** Field names may hold dots. */
const separator = '~~##$$##~~';

function EndInputs({ model, ...end }: EndProps & { model: DiagramModel }) {
	// A new collection resets the fields to null in the same edit, since the old path belongs to
	// the old collection.
	const change = useChangeEnd(end);
	// The combobox needs strings, so a path is joined by the separator and split again on choice.
	// The paths ["a.b"] and ["a", "b"] both read "a.b" on screen, yet remain different values.
	const { ns, fields } = end.relationship.relationship[end.place];
	// If the model has no such collection, the field list is empty.
	const collection = model.collections.find(collection => collection.ns === ns);
	return (
		<>
			<Combobox
				label={`${endNames[end.place]} collection`}
				size="small"
				clearable={false}
				value={ns}
				onChange={ns => ns && change({ ns, fields: null })}
			>
				{model.collections.map(({ ns }) => (
					<ComboboxOption key={ns} value={ns} displayName={new Namespace(ns).collection} />
				))}
			</Combobox>
			<Combobox
				label={`${endNames[end.place]} field`}
				size="small"
				clearable={false}
				value={fields?.join(separator) ?? null}
				onChange={path => path && change({ fields: path.split(separator) })}
			>
				{(collection ? getFieldPaths(collection.jsonSchema) : []).map(path => (
					<ComboboxOption key={path.join(separator)} value={path.join(separator)} displayName={path.join('.')} />
				))}
			</Combobox>
		</>
	);
}

/**
 * Three entries share the tag "Many", so the number serves as key and as the stored value.
 */
const cardinalities = [
	{ tag: 'One', value: 1 },
	{ tag: 'Many', value: 10 },
	{ tag: 'Many', value: 100 },
	{ tag: 'Many', value: 1000 },
];
const tagStyles = {
	light: css({ fontWeight: 'bold', color: palette.gray.dark1 }),
	dark: css({ fontWeight: 'bold', color: palette.gray.light1 }),
};

/**
 * The select works with strings: a stored 100 is matched as "100" and converted back to a number
 * on change.
 */
function CardinalityInput(end: EndProps) {
	const change = useChangeEnd(end);
	const tagStyle = tagStyles[useDarkMode() ? 'dark' : 'light'];
	return (
		<Select
			label={`${endNames[end.place]} cardinality`}
			size="small"
			allowDeselect={false}
			value={String(end.relationship.relationship[end.place].cardinality)}
			onChange={value => change({ cardinality: Number(value) })}
		>
			{cardinalities.map(({ tag, value }) => (
				<Option key={value} value={String(value)}>
					<span className={tagStyle}>{tag}</span>&nbsp;{value}
				</Option>
			))}
		</Select>
	);
}
