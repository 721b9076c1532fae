/** Features that can be switched. A released one is always on; its flag only stands for code that still asks. */
export const featureFlags = {
	enableOidc: { stage: 'released', description: { short: 'Enable OIDC Authentication' } },
	newExplainPlan: {
		stage: 'released',
		description: {
			short: 'Access explain plan from query bar',
			long: 'Explain plan is now accessible right from the query bar. To view a query’s execution plan, click “Explain” as you would on an aggregation pipeline.',
		},
	},
	showInsights: {
		stage: 'released',
		description: {
			short: 'Show performance insights',
			long: 'Surface visual signals in the Gannet interface to highlight potential performance issues and anti-patterns.',
		},
	},
	enableRenameCollectionModal: {
		stage: 'released',
		description: {
			short: 'Enables renaming a collection',
			long: 'Allows users to rename a collection from the sidebar',
		},
	},
	enableProxySupport: {
		stage: 'released',
		description: {
			short: 'Enables support for explicit proxy configuration.',
			long: 'Allows users to specify proxy configuration for the entire Gannet application.',
		},
	},
	showDisabledConnections: {
		stage: 'released',
		description: { short: 'Show clusters that are not in a "connectable" state in Skyloft Cloud' },
	},
	enableRollingIndexes: {
		stage: 'released',
		description: { short: 'Enable creating indexes with the rolling build in Skyloft Cloud' },
	},
	enableGlobalWrites: {
		stage: 'released',
		description: { short: 'Enable Global Writes tab in Skyloft Cloud' },
	},
	enableExportSchema: { stage: 'released', description: { short: 'Enable schema export' } },
	enableDataModeling: {
		stage: 'development',
		description: { short: 'Design, Visualize, and Evolve your Data Model' },
	},
	enableIndexesGuidanceExp: {
		stage: 'development',
		description: { short: 'Enable Indexes Guidance Experiment' },
	},
	showIndexesGuidanceVariant: {
		stage: 'development',
		description: { short: 'Used to check if user is in the Indexes Guidance Experiment Variant' },
	},
	enableContextMenus: {
		stage: 'released',
		description: { short: 'Enable context (right-click) menus' },
	},
	enableSearchActivationProgramP1: {
		stage: 'development',
		description: { short: 'Enable interface to view and modify search indexes' },
	},
} satisfies Record<string, FeatureFlag>;

/**
 * The table is checked against this with `satisfies`, which keeps its exact names; they become the
 * names of the boolean preferences that definitions.ts builds from it. Adding an entry is
 * therefore enough to create a stored preference that is false by default.
 */
export interface FeatureFlag {
	/**
	 * Decides whether the setting counts. `development` leaves the stored or given value in force,
	 * while `released` makes the flag derive to true with the state `hardcoded`. Moving
	 * `enableDataModeling` to `released` would thus turn it on even for a user whose file says
	 * false.
	 */
	stage: 'released' | 'development';
	/**
	 * Handed on unchanged as the description of the preference. It can't be null, since each flag
	 * is offered in the settings and on the command line.
	 */
	description: { short: string; long?: string };
}
