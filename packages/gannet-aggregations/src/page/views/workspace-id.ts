/** Of the element below the toolbar, which the toolbar's switches change. Only the tab that is shown has one. */
export const workspaceId = 'aggregations-workspace';
