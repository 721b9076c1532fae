/*
 * Draws the four stages in which the collection already has a shard key: it fits, it can't be
 * used, it differs from the requested one, or it fits but the setup is incomplete. The views take
 * the state's fields as props and share `ShardKeyDescription` for printing a key. Where the key
 * fits, the example commands and the table of zones follow. The buttons only dispatch; what is
 * shown next depends on the state that comes of it.
 */
import { Banner, Body, Code, css, Language, Link, Subtitle, spacing } from '@gannet/gannet-components/page';
import type { ManagedNamespace, ShardKey } from '../sharding';
import { globalWritesStore, type StateWithShardKey } from '../state/store';
import { resumeManagedNamespace, unmanageNamespace } from '../state/user-actions';
import { ActionButton } from './action-button';
import { BannerWithButton } from './banner-with-button';
import { docs } from './docs';
import { ExampleCommands } from './example-commands';
import { ShardZonesTable } from './shard-zones-table';

/**
 * Used both where the key is right and where it clashes with the requested one. `ActionButton`
 * draws nothing for users who can't write, so the texts around it have to make sense without a
 * button.
 */
function UnmanageButton() {
	const dispatch = globalWritesStore.useDispatch();
	return (
		<ActionButton
			action="unmanageNamespace"
			onClick={() => void dispatch(unmanageNamespace())}
			data-testid="unmanage-collection-button"
		>
			Unmanage collection
		</ActionButton>
	);
}

export const ShardKeyCorrect = ({ namespace, shardKey, shardZones }: StateWithShardKey) => (
	<>
		<Banner>
			<strong>
				All documents in your collection should contain both the ‘location’ field (with a ISO country or subdivision
				code) and your {shardKey.fields[1]?.name} field at insert time.
			</strong>
			{'\u00a0'}We have included a table for reference below.
		</Banner>
		<ShardKeyDescription namespace={namespace} shardKey={shardKey} />
		<ExampleCommands namespace={namespace} shardKey={shardKey} />
		<ShardZonesTable shardZones={shardZones} />
		<Subtitle as="h2">Unmanage this collection</Subtitle>
		<Body>
			Documents belonging to this collection will no longer be distributed across the shards of your global clusters.
		</Body>
		<div>
			<UnmanageButton />
		</div>
	</>
);

/**
 * Has no button, since no action here can change an existing key. The types are shown because they
 * may be the very reason: a `"location" (hashed)` has the right name but isn't ranged.
 */
export const ShardKeyInvalid = ({ namespace, shardKey }: StateWithShardKey) => (
	<>
		<Banner variant="danger">
			<strong>
				To configure Global Writes, the first shard key of this collection must be "location" with ranged sharding and
				you must also specify a second shard key.
			</strong>{' '}
			Please migrate the data in this collection to a new collection and reshard it using a valid compound shard key.
		</Banner>
		<ShardKeyDescription namespace={namespace} shardKey={shardKey} showTypes />
		<Body>
			Documents in this collection will be distributed across your shards without being mapped to specific zones.
		</Body>
	</>
);

/**
 * Brings a request into the shape of an existing key, so that one component can print both. The
 * request names just the second field, so `location` with a range is put in front. A missing
 * `isShardKeyUnique` counts as false: `sku` with hashing and no such flag is printed as
 * `"location" (range), "sku" (hashed) - unique: false`.
 */
const getRequestedKey = (managed: ManagedNamespace): ShardKey => ({
	fields: [
		{ name: 'location', type: 'RANGE' },
		{ name: managed.customShardKey ?? '', type: managed.isCustomShardKeyHashed ? 'HASHED' : 'RANGE' },
	],
	isUnique: managed.isShardKeyUnique === true,
});

/**
 * Prints the existing key first and the requested one below it, both with types and uniqueness, as
 * two keys with the same field names may differ in these alone. The second is left out when the
 * state has no managed namespace.
 */
export const ShardKeyMismatch = ({ namespace, shardKey, managedNamespace }: StateWithShardKey) => (
	<>
		<BannerWithButton variant="danger" button={<UnmanageButton />}>
			<strong>
				Your requested shard key cannot be configured because the collection has already been sharded with a different
				key.
			</strong>{' '}
			Please click the button below to unmanage this collection. If the existing shard key is valid, you can enable
			Global Writes for this collection on the next screen.
		</BannerWithButton>
		<ShardKeyDescription namespace={namespace} shardKey={shardKey} showTypes />
		{managedNamespace && (
			<ShardKeyDescription
				namespace={namespace}
				shardKey={getRequestedKey(managedNamespace)}
				showTypes
				kind="requested"
			/>
		)}
	</>
);

/**
 * The key is there already, so the button dispatches `resumeManagedNamespace` and asks for no
 * fields. Its action is `submitForSharding`, the same as in the form for a new key, and the
 * spinner depends on that name matching the action in progress.
 */
export function IncompleteShardingSetup({ namespace, shardKey, shardZones }: StateWithShardKey) {
	const dispatch = globalWritesStore.useDispatch();
	return (
		<>
			<BannerWithButton
				variant="warning"
				button={
					<ActionButton
						action="submitForSharding"
						onClick={() => void dispatch(resumeManagedNamespace())}
						data-testid="manage-collection-button"
					>
						Enable Global Writes
					</ActionButton>
				}
			>
				<strong>
					It looks like you've chosen a Global Writes shard key for this collection, but your configuration is
					incomplete.
				</strong>{' '}
				Please enable Global Writes for this collection to ensure that documents are associated with the appropriate
				zone.{'\u00a0'}
				<Link href={docs.globalClusters} target="_blank">
					Read more about Global Writes
				</Link>
			</BannerWithButton>
			<ShardKeyDescription namespace={namespace} shardKey={shardKey} />
			<ExampleCommands namespace={namespace} shardKey={shardKey} />
			<ShardZonesTable shardZones={shardZones} />
		</>
	);
}

const descriptionStyle = css({ display: 'grid', gap: spacing[200], overflowWrap: 'anywhere' });

interface ShardKeyDescriptionProps {
	namespace: string;
	shardKey: ShardKey;
	/**
	 * Adds the type to each field and the uniqueness at the end. Left out, only the names are
	 * printed.
	 */
	showTypes?: boolean;
	/**
	 * Chooses the sentence above the key and also begins both test ids, which keeps two
	 * descriptions on one screen apart.
	 */
	kind?: 'existing' | 'requested';
}

function ShardKeyDescription({ namespace, shardKey, showTypes, kind = 'existing' }: ShardKeyDescriptionProps) {
	// Names are quoted, so that one with spaces or commas can be told from its neighbours. The
	// fields `location` and `sku` give `"location", "sku"`, or `"location" (range), "sku" (range)`
	// with types.
	const fields = shardKey.fields.map(
		({ name, type }) => JSON.stringify(name) + (showTypes ? ` (${type.toLowerCase()})` : ''),
	);
	return (
		<div className={descriptionStyle}>
			<Body data-testid={`${kind}-shardkey-description-title`}>
				{kind === 'existing' ? (
					<>
						<strong>{namespace}</strong> is configured with the following shard key:
					</>
				) : (
					'You requested to use the shard key:'
				)}
			</Body>
			<Code language={Language.JavaScript} data-testid={`${kind}-shardkey-description-content`}>
				{fields.join(', ') + (showTypes ? ` - unique: ${shardKey.isUnique}` : '')}
			</Code>
		</div>
	);
}
