/*
 * Shows documents as numbered cards in a row that scrolls sideways. Being memoized, it renders
 * again only for another array, so a change made inside the same one goes unnoticed here.
 */
import type { Document } from '@gannet/document-model';
import { css, KeylineCard, spacing } from '@gannet/gannet-components/page';
import { CardList, cardMark, DocumentView } from '@gannet/gannet-crud/views';
import { memo } from 'react';

const stripStyle = css({
	display: 'flex',
	gap: spacing[300],
	margin: 0,
	padding: spacing[100],
	overflowX: 'auto',
	listStyle: 'none',
});
const itemStyle = css({ flex: 'none' });
/**
 * The border box keeps padding and border within 384 by 170 pixels; a longer document scrolls
 * inside its card.
 */
const cardStyle = css({ boxSizing: 'border-box', width: 384, height: 170, overflow: 'auto' });

/** A few documents side by side. */
export const DocumentStrip = memo(function DocumentStrip({ docs }: { docs: readonly Document[] }) {
	return (
		<CardList count={docs.length}>
			<ol className={stripStyle}>
				{docs.map((doc, index) => (
					<li key={doc.uuid} className={itemStyle}>
						<KeylineCard {...cardMark(index)} role="group" aria-label={`Document ${index + 1}`} className={cardStyle}>
							<DocumentView doc={doc} />
						</KeylineCard>
					</li>
				))}
			</ol>
		</CardList>
	);
});
