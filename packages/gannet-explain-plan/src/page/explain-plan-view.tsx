/*
 * Renders the outcome that the store holds, in one of three forms. A plan that could be read gets
 * a tree, the raw JSON and a summary beside them; an answer that could not be read gets a warning
 * and the raw JSON; a request that brought no answer gets just its error message. Which form
 * applies follows from whether `error`, `rawExplainPlan` and `explainPlan` are null.
 */
import type { Document } from '@gannet/bson';
import {
	Banner,
	css,
	Icon,
	KeylineCard,
	SegmentedControl,
	SegmentedControlOption,
	spacing,
} from '@gannet/gannet-components/page';
import { CodemirrorMultilineEditor, prettify } from '@gannet/gannet-editor/page';
import { useId, useMemo, useState } from 'react';
import { listFailures } from '..';
import { PlanSummary } from './plan-summary';
import { explainPlanStore } from './store';
import { PlanTree } from './tree/plan-tree';

const frameStyle = css({ display: 'flex', flexDirection: 'column', gap: spacing[400], flex: 1, minHeight: 0 });
/**
 * Wraps, so that the summary moves below the plan when the two bases, 400px and 372px, don't fit
 * side by side with the gap.
 */
const contentStyle = css({
	display: 'flex',
	flexWrap: 'wrap',
	alignItems: 'flex-start',
	gap: spacing[400],
	flex: 1,
	minHeight: 0,
	overflow: 'auto',
});
const mainStyle = css({ flex: '1 1 400px', minWidth: 0, height: '100%', minHeight: 200 });
const rawStyle = css({ height: '100%', overflow: 'auto' });

type View = 'tree' | 'raw';

/** What has come out of an explain. */
export function ExplainPlanView() {
	const plan = explainPlanStore.useSelector(state => state.explainPlan);
	const rawPlan = explainPlanStore.useSelector(state => state.rawExplainPlan);
	const error = explainPlanStore.useSelector(state => state.error);
	const hasError = error !== null;
	// The initial value is enough because the dialog mounts this view anew after loading. With an
	// error there is no tree to draw, and both options are disabled, so the view stays on 'raw'.
	const [view, setView] = useState<View>(hasError ? 'raw' : 'tree');
	const contentId = useId();
	// An error with a raw plan means that the server answered but the answer could not be read, so
	// that case goes on to the raw output. The return has to stay below the hooks, which must run
	// on each render.
	if (hasError && !rawPlan) return <Banner variant="danger">{error}</Banner>;
	return (
		<div className={frameStyle}>
			<SegmentedControl
				aria-label="View"
				aria-controls={contentId}
				size="small"
				value={view}
				onChange={value => setView(value as View)}
				data-testid="explain-view-type-control"
			>
				<SegmentedControlOption value="tree" disabled={hasError} glyph={<Icon glyph="Diagram" />}>
					Visual Tree
				</SegmentedControlOption>
				<SegmentedControlOption value="raw" disabled={hasError} glyph={<Icon glyph="CurlyBraces" />}>
					Raw Output
				</SegmentedControlOption>
			</SegmentedControl>
			{!plan && (
				<Banner variant="warning">
					Visual explain plan is not supported with this query on this collection in this Gannet release. Please refer
					to the raw json output of the explain for insight into the operation.
				</Banner>
			)}
			{listFailures(plan?.executionStats).map(failure => (
				<Banner key={failure} variant="danger">
					The server could not finish this query, so the figures below are incomplete. {failure}
				</Banner>
			))}
			<div className={contentStyle}>
				<div id={contentId} className={mainStyle}>
					{view === 'raw' ? (
						<RawPlan plan={rawPlan} />
					) : (
						<PlanTree executionStages={plan?.executionStats?.executionStages} />
					)}
				</div>
				{plan && <PlanSummary plan={plan} />}
			</div>
		</div>
	);
}

/** Characters that can be formatted without a pause that people notice. */
const formattableLength = 200_000;

function formatPlan(plan: Document | null): string {
	if (!plan) return '';
	// The compact text serves as the measure of size and as the input for `prettify`.
	const text = JSON.stringify(plan);
	// A text of exactly 200,000 characters still goes through `prettify`; one of 200,001 gets the
	// plain two-space indentation of `JSON.stringify`.
	return text.length > formattableLength ? JSON.stringify(plan, null, 2) : prettify(text, 'json');
}

function RawPlan({ plan }: { plan: Document | null }) {
	// Keeps a rerender with the same plan object from formatting it again. Switching to the tree
	// unmounts this component, so coming back does format anew.
	const text = useMemo(() => formatPlan(plan), [plan]);
	return (
		<KeylineCard className={rawStyle} data-testid="raw-explain-plan">
			<CodemirrorMultilineEditor
				aria-label="Raw output"
				language="json"
				text={text}
				readOnly
				formattable={false}
				showLineNumbers={false}
				showAnnotationsGutter={false}
				initialJSONFoldAll={false}
			/>
		</KeylineCard>
	);
}
