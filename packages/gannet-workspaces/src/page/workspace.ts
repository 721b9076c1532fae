import { type Document, ObjectId } from '@gannet/bson';
import { Namespace } from '@gannet/veltodb-ns';
import isEqual from 'lodash/isEqual';
import omit from 'lodash/omit';

export type CollectionSubtab = 'Documents' | 'Aggregations' | 'Schema' | 'Indexes' | 'Validation' | 'GlobalWrites';

export interface ShellOptions {
	/** Evaluated once, when the shell starts. */
	initialEvaluate?: string;
	/** Put into the prompt. */
	initialInput?: string;
}

export interface CollectionOptions {
	/** Filter, sort and the like that the documents are shown with at first. */
	initialQuery?: Document;
	/** A saved aggregation. */
	initialAggregation?: Document;
	initialPipeline?: Document[];
	initialPipelineText?: string;
	/** The namespace of the view whose pipeline is edited; the tab's own namespace is that of the view's source. */
	editViewName?: string;
}

export interface CollectionsWorkspace {
	type: 'Collections';
	connectionId: string;
	/** The database. */
	namespace: string;
}

export interface CollectionWorkspace extends CollectionOptions {
	type: 'Collection';
	connectionId: string;
	/** Database and collection. */
	namespace: string;
	initialSubtab?: CollectionSubtab;
}

/** What a tab can be asked to show. */
export type Workspace =
	| { type: 'Welcome' | 'My Queries' | 'Data Modeling' }
	| { type: 'Databases' | 'Performance'; connectionId: string }
	| ({ type: 'Shell'; connectionId: string } & ShellOptions)
	| CollectionsWorkspace
	| CollectionWorkspace;

export type WorkspaceType = Workspace['type'];

/** What has become of a collection whose tab couldn't go with it. */
export interface LostCollection {
	/** Its new namespace; none when it was dropped. */
	renamedTo?: string;
}

export type CollectionTabRecord = Omit<CollectionWorkspace, 'initialSubtab'> & {
	id: string;
	subTab: CollectionSubtab;
	/** Nothing but the texts in the tab is left. */
	lost?: LostCollection;
};

/** A tab. It keeps its id for as long as it shows the same workspace. */
export type WorkspaceTabRecord = (Exclude<Workspace, CollectionWorkspace> & { id: string }) | CollectionTabRecord;

export const getConnectionId = (workspace: Workspace | WorkspaceTabRecord): string | undefined =>
	'connectionId' in workspace ? workspace.connectionId : undefined;

function chooseSubtab(workspace: CollectionWorkspace | CollectionTabRecord): CollectionSubtab {
	if ('subTab' in workspace) return workspace.subTab;
	const { initialSubtab, initialAggregation, initialPipeline, initialPipelineText, editViewName } = workspace;
	const hasPipeline = initialAggregation || initialPipeline || initialPipelineText || editViewName;
	return initialSubtab ?? (hasPipeline ? 'Aggregations' : 'Documents');
}

/** Makes a new tab of a workspace, or a copy of a tab. */
export function createTabRecord(workspace: Workspace | WorkspaceTabRecord): WorkspaceTabRecord {
	const id = ObjectId.generate();
	if (workspace.type !== 'Collection') return { ...workspace, id };
	const { initialSubtab: _, lost: __, ...fields } = workspace as CollectionWorkspace & CollectionTabRecord;
	return { ...fields, id, subTab: chooseSubtab(workspace) };
}

/** Whether two tabs show the same, on whatever sub-tab. */
export const isSameWorkspace = (a: WorkspaceTabRecord, b: WorkspaceTabRecord): boolean =>
	isEqual(omit(a, 'id', 'subTab'), omit(b, 'id', 'subTab'));

type NamespaceTab = Extract<WorkspaceTabRecord, { namespace: string }>;

const hasNamespace = (tab: WorkspaceTabRecord): tab is NamespaceTab => 'namespace' in tab;

/** Tabs have the bare name of their collection or database. Says what else tells one from others with the same name. */
export function findDistinctions(tab: WorkspaceTabRecord, tabs: readonly WorkspaceTabRecord[]) {
	if (!hasNamespace(tab)) return { byDatabase: false, byConnection: false };
	const { database, collection } = new Namespace(tab.namespace);
	const equallyNamed = tabs.filter(hasNamespace).filter(({ type, namespace }) => {
		const other = new Namespace(namespace);
		return type === tab.type && (collection ? other.collection === collection : other.database === database);
	});
	return {
		byDatabase: equallyNamed.some(
			({ connectionId, namespace }) => connectionId === tab.connectionId && namespace !== tab.namespace,
		),
		byConnection: equallyNamed.some(({ connectionId }) => connectionId !== tab.connectionId),
	};
}
