/*
 * Draws the fields of the create dialog, offering only the sections that the server and the
 * connection allow. The fields keep no state: they read one form object from
 * `createNamespaceStore` and send back partial changes, which the reducer merges. Sections that
 * exclude one another do so by reading each other's flags from that form. Numbers typed by the
 * user stay text here and are converted only on submission.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Accordion,
	CollapsibleFieldSet,
	FormFieldContainer,
	Option,
	Select,
	TextInput,
} from '@gannet/gannet-components/page';
import { isVersionAtLeast } from '@gannet/gannet-utils';
import type { ReactNode } from 'react';
import type { CollectionForm } from './collection-form';
import { EncryptionFields } from './encryption-fields';
import { locales } from './locales';
import { createNamespaceStore } from './store';

function useCollectionForm() {
	const form = createNamespaceStore.useSelector(state => state.form);
	const dispatch = createNamespaceStore.useDispatch();
	// Sends just the fields that changed. The reducer lays them over the current form, so a change
	// to one field can't undo one made to another.
	const change = (changes: Partial<CollectionForm>) =>
		dispatch({ type: 'databases-collections/create-collection/ChangeForm', changes });
	// Without `as const` this would be an array whose elements are either of the two types, and
	// callers couldn't take the pair apart.
	return [form, change] as const;
}

/**
 * Maps each key to itself if its value fits and to never if not; indexing then gathers the keys,
 * and never drops out of the union. `FieldNames<boolean>` is thus the union of isTimeSeries,
 * isClustered, isCustomCollation and isFLE2, and a text field can't be used as a toggle.
 */
type FieldNames<Value> = {
	[Name in keyof CollectionForm]: CollectionForm[Name] extends Value ? Name : never;
}[keyof CollectionForm];

interface TextFieldProps {
	name: FieldNames<string>;
	/** The name, if not given */
	label?: string;
	description?: string;
	type?: 'number';
	optional?: boolean;
	disabled?: boolean;
}

/**
 * Even with type "number" the value is stored as text, so an empty field, '', remains distinct
 * from '0'.
 */
function TextField({ name, label = name, ...props }: TextFieldProps) {
	const [form, change] = useCollectionForm();
	return (
		<FormFieldContainer>
			<TextInput
				{...props}
				label={label}
				name={name}
				value={form[name]}
				spellCheck={false}
				onChange={({ currentTarget }) => change({ [name]: currentTarget.value })}
			/>
		</FormFieldContainer>
	);
}

interface SectionProps {
	/**
	 * The flag that opens the section and also decides on submission whether its fields count.
	 */
	toggle: FieldNames<boolean>;
	label: string;
	description: string;
	/** The page of the documentation that explains the section. */
	page: string;
	disabled?: boolean;
	children: ReactNode;
}

/** Fields of a special kind of collection, there while its box is checked */
function Section({ toggle, page, ...props }: SectionProps) {
	// Unchecking the box clears the flag and nothing else. What was typed stays in the form and is
	// there again when the box is checked once more.
	const [form, change] = useCollectionForm();
	return (
		<CollapsibleFieldSet
			{...props}
			helpUrl={makerPage(`/docs/manual/${page}/`)}
			toggled={form[toggle]}
			onToggle={isChecked => change({ [toggle]: isChecked })}
		/>
	);
}

/**
 * Decides by `request`, which was put together when the dialog was opened, so the fields don't
 * shift while the user types. In semver order 5.0.0-rc1 comes before 5.0.0 but after 5.0.0-alpha0,
 * hence the suffix: prereleases get the section too.
 */
export function CollectionFields() {
	const { databaseName, serverVersion, currentTopologyType, configuredKMSProviders } = createNamespaceStore.useSelector(
		state => state.request,
	);
	// All three conditions have to hold. A 7.0 server in a topology other than 'Single' still gets
	// no encryption section if no KMS provider is configured.
	const canEncrypt =
		currentTopologyType !== 'Single' &&
		configuredKMSProviders.length > 0 &&
		isVersionAtLeast(serverVersion, '6.0.0-alpha0');
	return (
		<>
			{databaseName === null && <TextField name="databaseName" label="Database Name" />}
			<TextField name="collectionName" label="Collection Name" />
			{isVersionAtLeast(serverVersion, '5.0.0-alpha0') && (
				<TimeSeriesFields hasBuckets={isVersionAtLeast(serverVersion, '6.3.0-alpha0')} />
			)}
			<Accordion text="Additional preferences" hintText="(e.g. Custom collation, Clustered collections)">
				<CollationFields />
				{isVersionAtLeast(serverVersion, '5.3.0-alpha0') && <ClusteredFields />}
				{canEncrypt && <EncryptionSection providers={configuredKMSProviders} />}
			</Accordion>
		</>
	);
}

/**
 * Granularity and the two bucket fields lock each other. Once '3600' stands in one of the bucket
 * fields, granularity is disabled until both are empty again, and a chosen granularity disables
 * both bucket fields. This keeps the user from filling in both sides.
 */
function TimeSeriesFields({ hasBuckets }: { hasBuckets: boolean }) {
	const [{ isClustered, isFLE2, granularity, bucketMaxSpanSeconds, bucketRoundingSeconds }, change] =
		useCollectionForm();
	return (
		<Section
			toggle="isTimeSeries"
			label="Time-Series"
			description="Time-series collections efficiently store sequences of measurements over a period of time."
			page="core/timeseries-collections"
			disabled={isClustered || isFLE2}
		>
			<TextField
				name="timeField"
				description="Specify which field should be used as timeField for the time-series collection. This field must have a BSON type date."
			/>
			<TextField name="metaField" description="The metaField is the designated field for metadata." optional />
			<FormFieldContainer>
				<Select
					label="granularity"
					description="The granularity field allows specifying a coarser granularity so measurements over a longer time span can be more efficiently stored and queried."
					placeholder="Select a value [optional]"
					value={granularity}
					disabled={bucketMaxSpanSeconds !== '' || bucketRoundingSeconds !== ''}
					onChange={value => change({ granularity: value })}
				>
					{['seconds', 'minutes', 'hours'].map(unit => (
						<Option key={unit} value={unit}>
							{unit}
						</Option>
					))}
				</Select>
			</FormFieldContainer>
			{hasBuckets && (
				<>
					<TextField
						name="bucketMaxSpanSeconds"
						description="The maximum time span between measurements in a bucket."
						type="number"
						optional
						disabled={granularity !== ''}
					/>
					<TextField
						name="bucketRoundingSeconds"
						description="The time interval that determines the starting timestamp for a new bucket."
						type="number"
						optional
						disabled={granularity !== ''}
					/>
				</>
			)}
			<TextField
				name="expireAfterSeconds"
				description="The expireAfterSeconds field enables automatic deletion of documents older than the specified number of seconds."
				type="number"
				optional
			/>
		</Section>
	);
}

type CollationValue = string | number | boolean;

/**
 * The values keep their own types because the chosen one goes into the options as it stands:
 * strength as the number 3, not as the text "3". The order of the keys is the order of the fields.
 */
const collationOptions: Record<string, readonly CollationValue[]> = {
	locale: [...locales.keys()],
	strength: [1, 2, 3, 4, 5],
	caseLevel: [false, true],
	caseFirst: ['lower', 'off', 'upper'],
	numericOrdering: [false, true],
	alternate: ['non-ignorable', 'shifted'],
	maxVariable: ['punct', 'space'],
	backwards: [false, true],
	normalization: [false, true],
};

/**
 * Makes one select for each entry of `collationOptions`. Values that are keys of `locales` are
 * shown by their name there, others as their own text.
 */
function CollationFields() {
	const [{ collation }, change] = useCollectionForm();
	return (
		<Section
			toggle="isCustomCollation"
			label="Use Custom Collation"
			description="Collation allows users to specify language-specific rules for string comparison, such as rules for lettercase and accent marks."
			page="reference/collation"
		>
			{Object.entries(collationOptions).map(([name, values]) => (
				<FormFieldContainer key={name}>
					<Select
						label={name}
						size="small"
						placeholder={name === 'locale' ? 'Select a value' : 'Select a value [optional]'}
						allowDeselect={false}
						value={String(collation[name] ?? '')}
						onChange={text => {
							// The select deals in text, so the typed value is looked up again:
							// 'false' finds the boolean false and '3' the number 3. A text that
							// isn't in the list changes nothing.
							const chosen = values.find(value => String(value) === text);
							// Compares with undefined because false is a valid choice. The other
							// options have to be copied, since the reducer merges only the top
							// level of the form and would otherwise lose them.
							if (chosen !== undefined) change({ collation: { ...collation, [name]: chosen } });
						}}
					>
						{values.map(value => (
							<Option key={String(value)} value={String(value)}>
								{locales.get(String(value)) ?? String(value)}
							</Option>
						))}
					</Select>
				</FormFieldContainer>
			))}
		</Section>
	);
}

/**
 * Its expiry field writes the same `expireAfterSeconds` as the time series section, so a number
 * typed there shows up here as well. As each section disables the other, one meaning applies at a
 * time.
 */
function ClusteredFields() {
	const [{ isTimeSeries }] = useCollectionForm();
	return (
		<Section
			toggle="isClustered"
			label="Clustered Collection"
			description="Clustered collections store documents ordered by a user-defined cluster key."
			page="core/clustered-collections"
			disabled={isTimeSeries}
		>
			<TextField
				name="clusteredIndexName"
				label="name"
				description="The clustered index name is optional, otherwise automatically generated."
				optional
			/>
			<TextField
				name="expireAfterSeconds"
				description="The expireAfterSeconds field enables automatic deletion of documents older than the specified number of seconds. The _id field must be a date or an array that contains date values."
				type="number"
				optional
			/>
		</Section>
	);
}

/**
 * Passes the form and its setter on as props, so `EncryptionFields` needs no access to the store.
 */
function EncryptionSection({ providers }: { providers: readonly string[] }) {
	const [form, change] = useCollectionForm();
	return (
		<Section
			toggle="isFLE2"
			label="Queryable Encryption"
			description="Encrypt a subset of the fields using Queryable Encryption."
			page="core/queryable-encryption/fundamentals/encrypt-and-query"
			disabled={form.isTimeSeries}
		>
			<EncryptionFields form={form} onChange={change} providers={providers} />
		</Section>
	);
}
