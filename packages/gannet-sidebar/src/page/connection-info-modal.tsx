/*
 * Lists the facts about a connected deployment in a dialog. The component picks the connection's
 * instance, databases and options from the sidebar's store by its id, and getConnectionInfoTerms
 * turns them into terms with lines of text. The helpers below it word the cluster and the edition.
 * Keeping this apart from the component makes the terms a plain result of the three inputs.
 */
import type { ConnectionInfo } from '@gannet/connection-info';
import { css, InfoModal, spacing } from '@gannet/gannet-components/page';
import { ServerType } from '@gannet/instance-model';
import type { SidebarDatabase } from './databases';
import { type SidebarConnectionOptions, type SidebarInstance, sidebarStore } from './store';

/**
 * The term serves as React key in the list and each line as key below its term, so neither may
 * repeat there.
 */
interface Term {
	term: string;
	/** One line each */
	description: string[];
}

/**
 * Only the number 1 takes the singular: 1 gives "1 DB", 0 gives "0 DBs", and the dash for an
 * unknown count gives "- DBs". Irregular plurals are passed in.
 */
const count = (number: number | '-', singular: string, plural = `${singular}s`) =>
	`${number} ${number === 1 ? singular : plural}`;

/** What there is to say of a deployment. */
export function getConnectionInfoTerms(
	instance: SidebarInstance,
	databases: readonly SidebarDatabase[],
	options: SidebarConnectionOptions | undefined,
): Term[] {
	const { refreshingStatus, topologyDescription, dataLake } = instance;
	const { type, servers } = topologyDescription;
	const isLoadBalanced = type === 'LoadBalanced';
	// In any other status, including a refresh in progress, dashes are shown, as the numbers may
	// be incomplete or outdated.
	const isCounted = refreshingStatus === 'ready';
	const collections = databases.reduce((sum, { collectionsLength }) => sum + collectionsLength, 0);
	const terms: Term[] = [
		{
			term: 'Stats',
			description: [
				count(isCounted ? databases.length : '-', 'DB'),
				count(isCounted ? collections : '-', 'Collection'),
			],
		},
		{
			term: `${servers.length === 1 ? 'Host' : 'Hosts'}${isLoadBalanced ? ' (Load Balancer)' : ''}`,
			description: servers.map(({ address }) => address),
		},
	];
	// Behind a load balancer or for a data lake there is no cluster layout to describe, so the
	// term is left out rather than shown as unknown.
	if (!dataLake.isDataLake && !isLoadBalanced) {
		terms.push({ term: 'Cluster', description: describeCluster(topologyDescription) });
	}
	terms.push({ term: 'Edition', description: [describeEdition(instance)] });
	if (options?.sshTunnel) terms.push({ term: 'SSH Connection Via', description: [options.sshTunnelHostPortString] });
	return terms;
}

function describeCluster({ type, setName, servers }: SidebarInstance['topologyDescription']): string[] {
	switch (type) {
		case 'Sharded':
			return ['Sharded', count(servers.length, 'Veltos', 'Veltoses')];
		case 'ReplicaSetNoPrimary':
		case 'ReplicaSetWithPrimary':
			return [`Replica Set ${setName}`, count(servers.length, 'Node')];
		default:
			// The remaining types are named after their first server. The list may be empty, hence
			// the optional access and the fallback.
			return [ServerType.humanize(servers[0]?.type) ?? 'Unknown'];
	}
}

function describeEdition({ dataLake, build, isSkyloft, isLocalSkyloft }: SidebarInstance): string {
	if (dataLake.isDataLake) return `Skyloft Data Federation ${dataLake.version ?? ''}`;
	const edition = build.isEnterprise ? 'Enterprise' : 'Community';
	// The first match wins: isSkyloft, then isLocalSkyloft, then the edition. An enterprise build
	// with isSkyloft set therefore reads "Skyloft", not "Enterprise".
	return `VeltoDB ${build.version} ${(isSkyloft && 'Skyloft') || (isLocalSkyloft && 'SkyloftLocalDev') || edition}`;
}

const listStyle = css({ display: 'grid', gap: spacing[400], margin: 0 });
const termStyle = css({ fontWeight: 600 });
const descriptionStyle = css({ margin: 0, overflowWrap: 'anywhere' });

interface ConnectionInfoModalProps {
	/** While it is connected */
	connectionInfo: ConnectionInfo | undefined;
	isVisible: boolean;
	close: () => void;
}

export function ConnectionInfoModal({ connectionInfo, isVisible, close }: ConnectionInfoModalProps) {
	const { id = '' } = connectionInfo ?? {};
	const instance = sidebarStore.useSelector(state => state.instance[id]);
	const databases = sidebarStore.useSelector(state => state.databases[id]);
	const options = sidebarStore.useSelector(state => state.connectionOptions[id]);
	// Without an instance the dialog has no terms. Databases that aren't in the store yet count as
	// an empty list, so the other terms can already be shown.
	const terms = instance ? getConnectionInfoTerms(instance, databases ?? [], options) : [];
	return (
		<InfoModal title="Connection info" size="small" open={isVisible} onClose={close}>
			<dl className={listStyle}>
				{terms.map(({ term, description }) => (
					<div key={term}>
						<dt className={termStyle}>{term}</dt>
						{description.map(line => (
							<dd key={line} className={descriptionStyle}>
								{line}
							</dd>
						))}
					</div>
				))}
			</dl>
		</InfoModal>
	);
}
