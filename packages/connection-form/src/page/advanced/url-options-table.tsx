import type { ConnectionString } from '@gannet/connection-string';
import { css, ListEditor, Option, OptionGroup, Select, spacing, TextInput } from '@gannet/gannet-components/page';
import { useId, useState } from 'react';
import type { TabProps } from './tab-props';

const URI_OPTION_GROUPS: [title: string, keys: string[]][] = [
	['Connection Timeout Options', ['connectTimeoutMS', 'socketTimeoutMS']],
	['Compression Options', ['compressors', 'zlibCompressionLevel']],
	[
		'Connection Pool Options',
		['maxPoolSize', 'minPoolSize', 'maxIdleTimeMS', 'waitQueueMultiple', 'waitQueueTimeoutMS'],
	],
	['Write Concern Options', ['w', 'wtimeoutMS', 'journal']],
	['Read Concern Options', ['readConcernLevel']],
	['Read Preferences Options', ['maxStalenessSeconds', 'readPreferenceTags']],
	[
		'Server Options',
		['localThresholdMS', 'serverSelectionTimeoutMS', 'serverSelectionTryOnce', 'heartbeatFrequencyMS'],
	],
	[
		'Miscellaneous Configuration',
		['appName', 'retryReads', 'retryWrites', 'srvMaxHosts', 'uuidRepresentation', 'enableUtf8Validation'],
	],
];
/** The names of the options as they are written here, by any spelling. */
const optionKeys = new Map(URI_OPTION_GROUPS.flatMap(([, keys]) => keys.map(key => [key.toLowerCase(), key])));

const rowStyle = css({ display: 'flex', gap: spacing[200], '& > *': { flex: 1, minWidth: 0 } });
const tableStyle = css({ marginTop: spacing[200] });

interface OptionRow {
	/** Nothing in the last row, which becomes the next option. */
	name?: string;
	value: string;
}

/** The options of the connection string that stand in a group, in its order; one may stand there twice. */
const readOptions = ({ searchParams }: ConnectionString): OptionRow[] =>
	Array.from(searchParams, ([spelling, value]) => ({ name: optionKeys.get(spelling.toLowerCase()), value })).filter(
		({ name }) => name,
	);

/** The options of the connection string that have no field of their own, and a row for the next one. */
export function UrlOptionsTable({
	connectionStringUrl,
	updateConnectionFormField,
}: Pick<TabProps, 'connectionStringUrl' | 'updateConnectionFormField'>) {
	/** Typed into the last row, before its key is chosen. */
	const [newValue, setNewValue] = useState('');
	const options = readOptions(connectionStringUrl);

	return (
		<ListEditor
			className={tableStyle}
			items={[...options, { value: newValue }]}
			disableAddButton={() => true}
			disableRemoveButton={({ name }) => !name}
			onAddItem={() => {}}
			onRemoveItem={index =>
				updateConnectionFormField({ type: 'delete-search-param', key: options[index]?.name ?? '' })
			}
			renderItem={({ name, value }) => (
				<OptionFields
					name={name}
					value={value}
					takenKeys={options.map(option => option.name)}
					onChooseKey={key => {
						const newKey = key === name ? undefined : key;
						updateConnectionFormField({ type: 'update-search-param', currentKey: name ?? key, newKey, value });
						if (!name) setNewValue('');
					}}
					onChangeValue={value =>
						name
							? updateConnectionFormField({ type: 'update-search-param', currentKey: name, value })
							: setNewValue(value)
					}
				/>
			)}
		/>
	);
}

function OptionFields({
	name,
	value,
	takenKeys,
	onChooseKey,
	onChangeValue,
}: OptionRow & {
	takenKeys: (string | undefined)[];
	onChooseKey: (key: string) => void;
	onChangeValue: (value: string) => void;
}) {
	const labelId = useId();
	return (
		<div className={rowStyle}>
			<Select
				aria-label={name ? `${name} select` : 'new option select'}
				placeholder="Select key"
				allowDeselect={false}
				value={name ?? ''}
				onChange={onChooseKey}
			>
				{URI_OPTION_GROUPS.map(([title, keys]) => (
					<OptionGroup key={title} label={title}>
						{keys.map(key => (
							<Option key={key} value={key} disabled={key !== name && takenKeys.includes(key)}>
								{key}
							</Option>
						))}
					</OptionGroup>
				))}
			</Select>
			<span hidden id={labelId}>
				{name ? `${name} Value` : 'URL Option Value'}
			</span>
			<TextInput
				aria-labelledby={labelId}
				placeholder="Value"
				spellCheck={false}
				autoComplete="off"
				value={value}
				onChange={({ target }) => onChangeValue(target.value)}
			/>
		</div>
	);
}
