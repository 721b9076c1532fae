/*
 * Draws the form that asks how a collection is to be sharded, and hands the answers to
 * `createShardKey` as one request. The answers live in tab state under a key for each, while the
 * namespace and the action in progress come from the store. Only `submit` turns them into the
 * request, and it drops whatever doesn't belong to the chosen kind of index. Who may not write
 * gets the instructions alone.
 */
import { useCanWrite } from '@gannet/gannet-app-stores/page';
import {
	Accordion,
	Body,
	Checkbox,
	ComboboxOption,
	ComboboxWithCustomOption,
	css,
	InlineInfoLink,
	Label,
	Link,
	Radio,
	RadioGroup,
	Subtitle,
	spacing,
	TextInput,
} from '@gannet/gannet-components/page';
import { useAutocompleteFields } from '@gannet/gannet-field-store/page';
import { useTabState } from '@gannet/gannet-workspaces/page';
import { useId } from 'react';
import { globalWritesStore } from '../state/store';
import { createShardKey } from '../state/user-actions';
import { ActionButton } from './action-button';
import { docs } from './docs';

const listStyle = css({ margin: 0, paddingLeft: spacing[600] });

/**
 * Stands above the form, and alone for readers. It uses `stackStyle`, which is declared further
 * down; that works because the component is first drawn after the whole module has run.
 */
const ShardKeyInstructions = () => (
	<div className={stackStyle} data-testid="unsharded-text-description">
		<Subtitle as="h2">Configure compound shard key</Subtitle>
		<Body>
			To properly configure Global Writes, your collections must be sharded using a compound shard key made up of a
			‘location’ field and a second field of your choosing.
		</Body>
		<Body>All documents in your collection should contain both the ‘location’ field and your chosen second field.</Body>
		<ul className={listStyle}>
			<Body as="li">
				The second field should represent a well-distributed and immutable value to ensure that data is equally
				distributed across shards in a particular zone.{'\u00a0'}
				<strong>Note that the value of this field cannot be an array.</strong>
				{'\u00a0'}For more information, read our documentation on{' '}
				<Link href={docs.choosingShardKey}>selecting a shard key</Link>.
			</Body>
		</ul>
		<Body weight="medium">Once you shard your collection, it cannot be unsharded.</Body>
	</div>
);

/**
 * One choice instead of two flags, so a key can't be asked to be both unique and hashed. The
 * values of the radio buttons must be these same strings, since `onChange` casts what it gets
 * without a check.
 */
type Mode = 'default' | 'unique-index' | 'hashed-index';

const stackStyle = css({ display: 'grid', gap: spacing[400], justifyItems: 'start' });
const fieldsStyle = css({ display: 'flex', flexWrap: 'wrap', gap: spacing[400], width: '100%' });
/**
 * Two fields share a row while there is room for 240px each and the gap; otherwise the second
 * wraps below the first. Without `minWidth: 0`, a wide input could stick out of a narrow tab.
 */
const fieldStyle = css({ flex: '1 1 240px', minWidth: 0 });
const labelStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[50], marginBottom: spacing[100] });
const advancedStyle = css({ display: 'grid', gap: spacing[400], paddingTop: spacing[200] });
const hashedStyle = css({ display: 'grid', gap: spacing[200], paddingLeft: spacing[600] });
const chunksStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });
const chunksInputStyle = css({ width: 100 });

/** Asks for the second field of the shard key, and how it is to be used. */
export function CreateShardKeyForm() {
	const dispatch = globalWritesStore.useDispatch();
	const namespace = globalWritesStore.useSelector(state => state.namespace);
	// True during an action of either kind, not just this form's own, so that no second request
	// starts beside a running one. The spinner in `ActionButton` is narrower: it turns only for
	// the action of its own button.
	const isBusy = globalWritesStore.useSelector(state => state.userActionInProgress !== undefined);
	const canWrite = useCanWrite();
	// Prefix for the element ids below, so that the labels still point at their own inputs when
	// more than one form is on the page.
	const id = useId();
	const fields = useAutocompleteFields(namespace);
	// An empty string means that nothing is chosen yet. The combobox gets null for it, and the
	// submit button stays disabled.
	const [secondField, setSecondField] = useTabState('secondField', '');
	const [mode, setMode] = useTabState<Mode>('shardKeyMode', 'default');
	const [isPresplit, setIsPresplit] = useTabState('isPresplit', false);
	// Kept as text, so that the input can be empty. `onChange` strips all but digits: typing "1a2"
	// leaves "12".
	const [chunks, setChunks] = useTabState('chunks', '');

	// Has to come after the hooks above: React needs the same hooks in the same order at each
	// render, and `canWrite` may change between two of them.
	if (!canWrite) return <ShardKeyInstructions />;
	const submit = () => {
		const isHashed = mode === 'hashed-index';
		// The checkbox keeps its value when the user goes over to another kind of index, where it
		// is no longer shown. Checking the mode here keeps such a leftover tick out of the
		// request. With "hashed-index", a tick and "12" the request has true and 12; after a
		// change to "default" it has false and null.
		const presplitHashedZones = isHashed && isPresplit;
		// The number of chunks goes along only with pre-splitting. An empty input has to become
		// null explicitly, because `Number('')` is 0; the text "0" isn't empty and is sent as 0.
		// Only the second field is named, as the first is the same for each key made here.
		void dispatch(
			createShardKey({
				customShardKey: secondField,
				isShardKeyUnique: mode === 'unique-index',
				isCustomShardKeyHashed: isHashed,
				presplitHashedZones,
				numInitialChunks: presplitHashedZones && chunks ? Number(chunks) : null,
			}),
		);
	};
	// The first field is there to be seen, not filled in: its input is disabled and "location" is
	// a mere placeholder that `submit` never reads.
	return (
		<div className={stackStyle} data-testid="shard-collection-form">
			<ShardKeyInstructions />
			<div className={fieldsStyle}>
				<div className={fieldStyle}>
					<div className={labelStyle}>
						<Label id={`${id}-first`} htmlFor={`${id}-input`}>
							First shard key field
						</Label>
						<InlineInfoLink aria-label="About shard keys" href={docs.shardKeys} />
					</div>
					<TextInput id={`${id}-input`} aria-labelledby={`${id}-first`} disabled placeholder="location" />
				</div>
				<div className={fieldStyle}>
					<div className={labelStyle}>
						<Label as="span">Second shard key field</Label>
						<InlineInfoLink aria-label="About shard keys of zones" href={docs.zoneShardKey} />
					</div>
					<ComboboxWithCustomOption
						aria-label="Second shard key field"
						placeholder="Second shard key field"
						clearable={false}
						searchEmptyMessage="No fields found. Please enter a valid field name."
						options={fields}
						value={secondField || null}
						onChange={setSecondField}
						renderOption={({ value }, index, isCustom) => (
							<ComboboxOption key={index} value={value} displayName={isCustom ? `Field: "${value}"` : value} />
						)}
						data-testid="second-shard-key"
					/>
				</div>
			</div>
			<div>
				<Accordion text="Advanced Shard Key Configuration" data-testid="advanced-shard-key-configuration">
					<div className={advancedStyle}>
						<RadioGroup
							aria-label="Index of the shard key"
							value={mode}
							onChange={({ target }) => setMode(target.value as Mode)}
						>
							<Radio value="default">Default</Radio>
							<Radio
								value="unique-index"
								data-testid="unique-index"
								description={
									<>
										Enforce a uniqueness constraint on the shard key of this Global Collection.{' '}
										<Link href={docs.advancedShardKey}>Learn more</Link>
									</>
								}
							>
								Use unique index as the shard key
							</Radio>
							<Radio
								value="hashed-index"
								data-testid="hashed-index"
								description={
									<>
										Improve even distribution of the sharded data by hashing the second field of the shard key.{' '}
										<Link href={docs.advancedShardKey}>Learn more</Link>
									</>
								}
							>
								Use hashed index as the shard key
							</Radio>
						</RadioGroup>
						{mode === 'hashed-index' && (
							<div className={hashedStyle}>
								<Checkbox
									label="Pre-split data for even distribution."
									checked={isPresplit}
									onChange={({ target }) => setIsPresplit(target.checked)}
									data-testid="presplit-data-checkbox"
								/>
								<div className={chunksStyle}>
									<TextInput
										className={chunksInputStyle}
										aria-labelledby={`${id}-chunks`}
										placeholder="Chunks"
										inputMode="numeric"
										disabled={!isPresplit}
										value={chunks}
										onChange={({ currentTarget }) => setChunks(currentTarget.value.replace(/\D/g, ''))}
										data-testid="chunks-per-shard-input"
									/>
									<Body id={`${id}-chunks`}>chunks per shard.</Body>
								</div>
							</div>
						)}
					</div>
				</Accordion>
			</div>
			<ActionButton
				action="submitForSharding"
				variant="primary"
				disabled={!secondField || isBusy}
				onClick={submit}
				data-testid="shard-collection-button"
			>
				Shard Collection
			</ActionButton>
		</div>
	);
}
