/*
 * Gives `makerPage` the manual's paths for aggregation stages, dropping the first `$` of an
 * operator, so `$match` ends in `/aggregation/match/`.
 */
import { makerPage } from '@gannet/gannet-build-settings';

const reference = '/docs/manual/reference/operator';

export const stagesDocsLink = makerPage(`${reference}/aggregation-pipeline/`);

/** The page that explains a stage. */
export const getStageDocsLink = (operator: string) =>
	makerPage(`${reference}/aggregation/${operator.replace('$', '')}/`);
