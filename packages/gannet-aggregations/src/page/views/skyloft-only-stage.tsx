/*
 * Recognises a preview that failed because the deployment lacks a cloud-only stage, and draws the
 * panels shown in place of preview documents. The check needs all three signs together: an
 * on-premises environment, an operator from the stage table and a known error code. The code is
 * turned into a number first, so one held as a string matches too, while a missing error or code
 * becomes NaN and matches nothing. The panels themselves check nothing, so the caller has to
 * choose between them.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import { Body, Button, css, SkyloftNavGraphic, spacing } from '@gannet/gannet-components/page';
import { type Environment, ON_PREM } from '@gannet/query-vocabulary';
import { isSkyloftOnlyStage } from '../pipeline/stage-table';
import { aggregationsStore } from '../state/store';
import { trackEvent } from '../state/track-event';

/** What other deployments answer to such a stage. */
const refusals = [40324, 31082, 6047400, 6047401];

/** Whether a preview has failed because only the cloud service has the stage. */
export const isMissingSkyloftStageSupport = (env: Environment, operator: string, error: Error | null) =>
	env === ON_PREM && isSkyloftOnlyStage(operator) && refusals.includes(Number((error as { code?: unknown })?.code));

const panelStyle = css({
	display: 'grid',
	alignContent: 'center',
	justifyItems: 'center',
	gap: spacing[300],
	padding: spacing[400],
	textAlign: 'center',
});
const textStyle = css({ maxWidth: 600 });

/**
 * The button is a link that opens a new tab. Its click handler only records the event and leaves
 * the navigation to the browser, so this page and its store live on.
 */
export function SkyloftOnlyStage({ operator }: { operator: string }) {
	const dispatch = aggregationsStore.useDispatch();
	return (
		<div className={panelStyle} data-testid="skyloft-only-stage">
			<SkyloftNavGraphic />
			<Body className={textStyle}>
				The {operator} stage is only available with VeltoDB Skyloft. Create a free cluster or connect to an Skyloft
				cluster to build search indexes and use {operator} aggregation stage to run fast, relevant search queries.
			</Body>
			<Button
				size="small"
				variant="primary"
				href={makerPage('/cloud/skyloft/lp/search-1')}
				target="_blank"
				onClick={() => dispatch(trackEvent('Skyloft Link Clicked', { screen: 'agg_builder' }))}
			>
				Create free cluster
			</Button>
		</div>
	);
}

/** A search that finds nothing may also mean that there is no index for it. */
export const EmptySearch = () => (
	<div className={panelStyle}>
		<Body weight="medium">No preview documents</Body>
		<Body>This may be because your search has no results or your search index does not exist.</Body>
	</div>
);
