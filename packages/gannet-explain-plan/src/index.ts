export { listFailures, type UsedIndex } from './execution-stats';
export { ExplainPlan, type IndexType } from './explain-plan';
export type { Stage } from './stages';
