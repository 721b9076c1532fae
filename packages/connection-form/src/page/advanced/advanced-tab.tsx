/*
 * Draws the tab with the read preference, the replica set, the default database and the table of
 * further URI options. It holds no state of its own: what it shows is read from the parsed
 * connection string, and each change goes up as a field update.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import { Description, FormFieldContainer, Label, Link } from '@gannet/gannet-components/page';
import { Choices, TextField } from './fields';
import type { TabProps } from './tab-props';
import { UrlOptionsTable } from './url-options-table';

/**
 * Stands for a string without a read preference. The list needs a value for that choice, but
 * `onChange` turns it into '' before it could reach the string.
 */
const defaultReadPreference = 'defaultReadPreference';

const READ_PREFERENCES = [
	{ value: defaultReadPreference, title: 'Default' },
	{ value: 'primary', title: 'Primary' },
	{ value: 'primaryPreferred', title: 'Primary Preferred' },
	{ value: 'secondary', title: 'Secondary' },
	{ value: 'secondaryPreferred', title: 'Secondary Preferred' },
	{ value: 'nearest', title: 'Nearest' },
];

export function AdvancedTab({ connectionStringUrl, updateConnectionFormField }: TabProps) {
	const { searchParams, pathname } = connectionStringUrl;
	// An empty value deletes the parameter, so clearing the replica set leaves no bare
	// 'replicaSet=' behind.
	const update = (key: string, value: string) =>
		updateConnectionFormField(
			value ? { type: 'update-search-param', currentKey: key, value } : { type: 'delete-search-param', key },
		);
	return (
		<>
			<Choices
				label="Read Preference"
				choices={READ_PREFERENCES}
				value={searchParams.get('readPreference') ?? defaultReadPreference}
				onChange={value => update('readPreference', value === defaultReadPreference ? '' : value)}
				data-testid="read-preferences"
			/>
			<TextField
				label="Replica Set Name"
				optional
				value={searchParams.get('replicaSet') ?? ''}
				onChange={value => update('replicaSet', value)}
				data-testid="replica-set"
			/>
			<TextField
				label="Default Authentication Database"
				description="Authentication database used when authSource is not specified."
				optional
				value={decodePath(pathname)}
				onChange={value => updateConnectionFormField({ type: 'update-connection-path', value })}
				data-testid="default-database"
			/>
			<FormFieldContainer data-testid="url-options">
				<Label as="h2">URI Options</Label>
				<Description>
					Add additional VeltoDB URI options to customize your connection.&nbsp;
					<Link href={makerPage('/docs/manual/reference/connection-string/#connection-string-options')}>
						Learn More
					</Link>
				</Description>
				<UrlOptionsTable
					connectionStringUrl={connectionStringUrl}
					updateConnectionFormField={updateConnectionFormField}
				/>
			</FormFieldContainer>
		</>
	);
}

/**
 * Gives the database name as the user would type it: '/my%20db' becomes 'my db'.
 */
function decodePath(pathname: string): string {
	const path = pathname.replace(/^\//, '');
	try {
		return decodeURIComponent(path);
	} catch {
		// A stray percent sign, as in '50%', makes `decodeURIComponent` throw. The raw text is
		// shown then, and the tab can still be drawn.
		return path;
	}
}
