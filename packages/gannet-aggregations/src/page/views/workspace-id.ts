/** The id of what stands below the toolbar, which the toolbar's switches name. Only the tab that is shown has it. */
export const workspaceId = 'aggregations-workspace';
