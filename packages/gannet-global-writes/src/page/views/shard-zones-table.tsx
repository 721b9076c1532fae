/*
 * Shows which zone each location code belongs to, as a searchable table of countries that open to
 * their subdivisions. The flat list of shard zones is grouped into a tree by `groupByCountry`,
 * narrowed by `search`, and given to the table. Both steps are memoized, so typing repeats only
 * the search, and the table gets the same `data` object until something has changed.
 */
import { buildClusterConfigurationUrl, locationCodesUrl } from '@gannet/connection-info';
import { Body, css, Link, ModelTable, SearchInput, Subtitle, usePalisadeTable } from '@gannet/gannet-components/page';
import { useConnectionInfo } from '@gannet/gannet-connections/page';
import type { ColumnDef, ExpandedState } from '@tanstack/react-table';
import groupBy from 'lodash/groupBy';
import { useMemo, useState } from 'react';
import type { ShardZone } from '../sharding';

/**
 * The hint about changing the mapping needs a project id and a cluster name for its link, so it is
 * left out for connections without them.
 */
function LocationCodes() {
	const { skyloftMetadata: cluster } = useConnectionInfo();
	return (
		<>
			<Subtitle as="h2">Location Codes</Subtitle>
			<Body>Each document’s first field should include an ISO 3166-1 Alpha-2 code for the location it belongs to.</Body>
			<Body>
				We also support ISO 3166-2 subdivision codes for countries containing a cloud provider data center (both ISO
				3166-1 and ISO 3166-2 codes may be used for these countries). All valid country codes and the zones to which
				they map are listed in the table below. Additionally, you can view a list of all location codes{' '}
				<Link href={locationCodesUrl}>here</Link>.
			</Body>
			{cluster?.projectId && cluster.clusterName && (
				<Body>
					Locations’ zone mapping can be changed by navigating to this clusters{' '}
					<Link href={buildClusterConfigurationUrl(cluster)}>Edit Configuration</Link> page and clicking the Configure
					Location Mappings’ link above the map.
				</Body>
			)}
		</>
	);
}

interface Location {
	id: string;
	name: string;
	zone: string;
	subRows: Location[];
}

/**
 * The code is part of the name, so a search for "us-ny" finds "New York (US-NY)". The zone reads
 * like "Zone 1 (N. Virginia)".
 */
const toLocation = ({ readableName, isoCode, zoneName, zoneLocations }: ShardZone): Location => ({
	id: isoCode,
	name: `${readableName} (${isoCode})`,
	zone: `${zoneName} (${zoneLocations.join(', ')})`,
	subRows: [],
});

/** Each country with its parts. A part stands for the country when that isn't there itself. */
function groupByCountry(zones: readonly ShardZone[]): Location[] {
	const countries = groupBy(zones, ({ typeOneIsoCode }) => typeOneIsoCode);
	return Object.entries(countries).map(([code, locations]) => {
		// With the codes US, US-NY and US-OH in the group "US", this finds the entry US, and the
		// other two become its parts.
		const country = locations.find(({ isoCode }) => isoCode === code);
		const parts = locations.filter(location => location !== country);
		// Without an entry for the country, the first part lends its name and zone to the row but
		// also stays among the parts. The row's id is the country code in either case. A group is
		// never empty, so `locations[0]` exists.
		return { ...toLocation(country ?? locations[0]), id: code, subRows: parts.map(toLocation) };
	});
}

/** What has the text in its name, and the countries around it. */
const search = (locations: readonly Location[], text: string): Location[] =>
	locations.flatMap(location => {
		// Parts are searched first, because a hit among them keeps the country even if its own
		// name doesn't match. A country that matches by itself keeps only the matching parts.
		// `text` must be in lower case already; an empty one matches everything.
		const subRows = search(location.subRows, text);
		return subRows.length > 0 || location.name.toLowerCase().includes(text) ? { ...location, subRows } : [];
	});

const columns: ColumnDef<Location>[] = [
	{ accessorKey: 'name', header: 'Location Name', enableSorting: true },
	{ accessorKey: 'zone', header: 'Zone', enableSorting: true },
];

const scrollerStyle = css({ height: 400, overflow: 'auto' });

/** Which location belongs to which zone of the cluster. */
export function ShardZonesTable({ shardZones }: { shardZones: readonly ShardZone[] }) {
	const [text, setText] = useState('');
	const [expanded, setExpanded] = useState<ExpandedState>({});
	const locations = useMemo(() => groupByCountry(shardZones), [shardZones]);
	const searched = text.trim().toLowerCase();
	const data = useMemo(() => search(locations, searched), [locations, searched]);
	const table = usePalisadeTable<Location>({
		data,
		columns,
		// The parent's id in front keeps a part apart from other rows: US-NY below US becomes
		// "US-US-NY".
		getRowId: ({ id }, _index, parent) => (parent ? `${parent.id}-${id}` : id),
		// A search opens everything that it finds, and leaves what the user has opened as it was.
		state: { expanded: searched ? true : expanded },
		// While a search is on, changes are dropped; otherwise closing a row then would overwrite
		// what the user had opened before.
		onExpandedChange: change => !searched && setExpanded(change),
	});
	return (
		<>
			<LocationCodes />
			<SearchInput
				aria-label="Search for a location"
				placeholder="Search for a location"
				value={text}
				onChange={({ target }) => setText(target.value)}
			/>
			{searched && data.length === 0 && <Body>No results found.</Body>}
			<div className={scrollerStyle}>
				<ModelTable aria-label="Zone Mapping" table={table} shouldTruncate={false} verticalAlignment="middle" />
			</div>
		</>
	);
}
