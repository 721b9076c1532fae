/*
 * Lays out the tab and picks what fills it from the state of the analysis: a loader, an invitation
 * to analyse, a note that nothing was found, or the cards. The outer component owns what its parts
 * share, namely the scrolling element, the id of the query bar and the wish for a tooltip. The
 * dialogs and the spoken status stand beside the scrolling container. Long lists are drawn in two
 * steps, so that the first cards appear early.
 */
import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import {
	Button,
	CancelLoader,
	css,
	DocumentIcon,
	EmptyContent,
	Link,
	SchemaIcon,
	spacing,
	useKeptFocus,
	useMergeRefs,
	VisuallyHidden,
	WorkspaceContainer,
} from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { type ScrollPlace, useTabScroll, useTabState } from '@gannet/gannet-workspaces/page';
import type { AnalyzedField } from '@gannet/veltodb-schema';
import { useDeferredValue, useId, useRef, useState } from 'react';
import { stopAnalysis } from '../state/analysis';
import { schemaStore } from '../state/store';
import { AdvisorBanner } from './advisor-banner';
import { ExportDialog } from './export-dialog';
import { FieldCard } from './field-card';
import { LegacyShareDialog } from './legacy-share-dialog';
import { schemaDocs } from './schema-docs';
import { SchemaToolbar } from './schema-toolbar';
import { useSteadyContent } from './use-steady-content';

const contentStyle = css({ height: '100%' });
const centredStyle = css({ display: 'grid', placeItems: 'center', height: '100%' });
const listStyle = css({ display: 'grid', gap: spacing[400], padding: `0 ${spacing[400]}px ${spacing[400]}px` });

/**
 * useTabScroll and useTabState must get the same id, or the list would look for the user's place
 * under another name.
 */
const scrollId = 'schema';

/** The whole sub-tab. */
export function Schema(_props: CollectionTabProps) {
	const canExport = usePreference('enableExportSchema');
	const hasAdvice = usePreference('enableSpeedwellBanner');
	// Kept here because the legacy dialog sets it and the toolbar, its sibling, clears it when the
	// tooltip closes.
	const [isTooltipWanted, setIsTooltipWanted] = useState(false);
	// Filled through the merged reference below, and read by useSteadyContent when the toolbar
	// changes its height.
	const scroller = useRef<HTMLDivElement>(null);
	// Ties the submit button in the empty content to the query bar, which stands elsewhere in the
	// tree.
	const queryBarId = useId();
	// Some props below call hooks. They must stay unconditional, since React relies on the same
	// order of hooks in each render.
	return (
		<>
			<WorkspaceContainer
				toolbar={
					<SchemaToolbar
						queryBarRef={useSteadyContent(scroller)}
						queryBarId={queryBarId}
						isTooltipWanted={isTooltipWanted}
						onTooltipClosed={() => setIsTooltipWanted(false)}
					/>
				}
				scrollableContainerRef={useMergeRefs([scroller, useTabScroll(scrollId)])}
				data-testid="schema-content"
			>
				{hasAdvice && <AdvisorBanner />}
				<div {...useKeptFocus()} className={contentStyle}>
					<Content queryBarId={queryBarId} />
				</div>
			</WorkspaceContainer>
			<Status />
			{canExport && <ExportDialog />}
			{canExport && <LegacyShareDialog onDone={() => setIsTooltipWanted(true)} />}
		</>
	);
}

/** Tells how far the analysis is to those who don't see it. */
function Status() {
	const text = schemaStore.useSelector(({ schemaAnalysis: { analysisState, schema } }) => {
		if (analysisState === 'analyzing') return 'Analyzing Documents';
		// Says nothing before a result is there. After that, 12 fields from 1000 documents give
		// "12 fields in 1000 documents".
		if (analysisState !== 'complete' || !schema) return '';
		return schema.fields.length === 0 ? 'No results' : `${schema.fields.length} fields in ${schema.count} documents`;
	});
	// Stays mounted even when its text is empty, as screen readers announce changes within a
	// status region that already exists.
	return <VisuallyHidden role="status">{text}</VisuallyHidden>;
}

function Content({ queryBarId }: { queryBarId: string }) {
	const dispatch = schemaStore.useDispatch();
	const { analysisState, schema } = schemaStore.useSelector(state => state.schemaAnalysis);
	// Comes before the checks of the schema, so the loader shows even if the store still holds an
	// earlier result.
	if (analysisState === 'analyzing') {
		return (
			<div className={centredStyle}>
				<CancelLoader
					data-testid="analyzing-documents"
					progressText="Analyzing Documents"
					cancelText="Stop"
					onCancel={() => dispatch(stopAnalysis())}
				/>
			</div>
		);
	}
	// No schema means that there is no result to show; a schema without fields is a result, and is
	// handled next.
	if (!schema) {
		return (
			<EmptyContent
				icon={SchemaIcon}
				title="Explore your schema"
				subTitle="Quickly visualize your schema to understand the frequency, types and ranges of fields in your data set."
				callToAction={
					<Button
						variant="primary"
						size="small"
						data-testid="analyze-schema-button"
						// The button sends the query bar, and so takes the query that stands there.
						type="submit"
						form={queryBarId}
					>
						Analyze schema
					</Button>
				}
				callToActionLink={
					<Link href={schemaDocs.analysis} target="_blank">
						Learn more about schema analysis
					</Link>
				}
			/>
		);
	}
	if (schema.fields.length === 0) {
		return <EmptyContent icon={DocumentIcon} title="No results" subTitle="Try modifying your query to get results." />;
	}
	return <FieldList fields={schema.fields} />;
}

/** Cards that fill a screen. */
const screenful = 20;
/** So many cards are drawn before one sees that it takes time. */
const maxCardsAbove = 200;

function FieldList({ fields }: { fields: readonly AnalyzedField[] }) {
	// The card to which the user returns comes with the first ones, or the top of the list would flash.
	const [place] = useTabState<ScrollPlace | undefined>(scrollId, undefined);
	// Gives -1 if there is no place or its card is not among the first 200; the list then starts
	// with 20 cards. A card at index 50 makes it start with 70, that card and 19 after it
	// included.
	const above = fields.slice(0, maxCardsAbove).findIndex(({ name }) => name === place?.item);
	// A thousand cards take a while. They follow when there is nothing else to do.
	const shown = useDeferredValue(fields, fields.slice(0, Math.max(above, 0) + screenful));
	return (
		<div className={listStyle} data-testid="schema-field-list">
			{shown.map(field => (
				<FieldCard key={field.name} field={field} />
			))}
		</div>
	);
}
