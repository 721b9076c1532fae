/**
 * What the whole window can be told on its global registry, with what goes along. Features add theirs to these three
 * lists, here or beside their own types: copy `collection-tab-contracts/src/events.ts`.
 */
export interface WindowEvents {
	'refresh-data': [];
	'connect-in-new-window': [connectionId: string];
	/** With the tab to begin at. */
	'open-gannet-settings': [tab?: string];
	/** With what the usage event says about the occasion, such as `{ context: 'connectionsList' }`. */
	'open-import-connections': [trackingProps: Record<string, unknown>];
	'open-export-connections': [trackingProps: Record<string, unknown>];
	'open-active-namespace-export': [];
	'open-active-namespace-import': [];
	/** The user filters the sidebar, which wants to know all collections then. */
	'sidebar-filter-navigation-list': [];
	'menu-share-schema-json': [];
}

interface NamespaceRecord {
	database: string;
	collection: string;
}

/** What has changed in a deployment. All that are connected to it hear of these, in other windows, too. */
export interface DeploymentChanges {
	/** Nobody knows which databases and collections there are now. */
	'refresh-databases': [];
	'collection-created': [namespace: string];
	'view-created': [namespace: string];
	'view-edited': [namespace: string];
	'collection-renamed': [namespaces: { from: string; to: string }];
	'collection-dropped': [namespace: string];
	'database-dropped': [database: string];
	/** The documents of a collection are others now, or may be: some writes fail midway. */
	'documents-written': [written: { ns: string }];
}

/** What is about one connection: on the global registry `{ connectionId }` comes last. */
export interface ConnectionEvents extends DeploymentChanges {
	'sidebar-expand-database': [database: string];

	'open-create-database': [];
	'open-create-collection': [namespace: NamespaceRecord];
	'open-rename-collection': [namespace: NamespaceRecord];
	'open-drop-database': [database: string];
	'open-drop-collection': [namespace: NamespaceRecord];

	'import-finished': [imported: { ns: string }];
}

/** What the parts of one tab tell each other on its own registry. */
export interface TabEvents {
	'menu-share-schema-json': [];
}

export type GlobalEvents = WindowEvents & {
	[Name in keyof ConnectionEvents]: [...ConnectionEvents[Name], about: { connectionId: string }];
};
