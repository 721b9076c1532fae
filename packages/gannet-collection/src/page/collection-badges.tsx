/*
 * Turns the metadata of a collection into a row of labelled badges. A fixed table pairs a label
 * with a test on the metadata, and the component draws a badge for each entry whose test gives a
 * truthy value, in the order of the table. The tests don't exclude each other, so several badges
 * can stand side by side.
 */
import { Badge, css, Icon, spacing } from '@gannet/gannet-components/page';
import type { CollectionMetadata } from '@gannet/instance-model';
import type { ComponentProps } from 'react';

type Glyph = ComponentProps<typeof Icon>['glyph'];

interface CollectionBadge {
	kind: string;
	isShown: (metadata: CollectionMetadata) => unknown;
	label: string;
	glyph?: Glyph;
	glyphTitle?: string;
}

const badges: CollectionBadge[] = [
	{ kind: 'readonly', isShown: ({ isReadonly }) => isReadonly, label: 'READ-ONLY' },
	{
		kind: 'timeseries',
		isShown: ({ isTimeSeries }) => isTimeSeries,
		label: 'TIME-SERIES',
		glyph: 'TimeSeries',
		glyphTitle: 'Time-Series Collection',
	},
	{ kind: 'clustered', isShown: ({ isClustered }) => isClustered, label: 'CLUSTERED' },
	{
		kind: 'fle',
		isShown: ({ isFLE }) => isFLE,
		label: 'Queryable Encryption',
		glyph: 'Key',
		glyphTitle: 'Queryable Encryption',
	},
	{
		kind: 'view',
		// A view is read-only and has a source, so `isReadonly: true` with `sourceName:
		// 'shop.orders'` gives both READ-ONLY and VIEW. The result is then the source's name and
		// not a boolean, which `unknown` as the return type allows.
		isShown: ({ isReadonly, sourceName }) => isReadonly && sourceName,
		label: 'VIEW',
		glyph: 'Visibility',
		glyphTitle: 'View',
	},
];

const badgeStyle = css({ flexShrink: 0, gap: spacing[100] });

/** What is special about a collection. */
export const CollectionBadges = ({ metadata }: { metadata: CollectionMetadata }) =>
	badges
		.filter(({ isShown }) => isShown(metadata))
		.map(({ kind, label, glyph, glyphTitle }) => (
			<Badge
				key={kind}
				variant={kind === 'readonly' ? 'lightgray' : 'darkgray'}
				className={badgeStyle}
				data-testid={`collection-badge-${kind}`}
			>
				{glyph && <Icon glyph={glyph} size="small" title={glyphTitle} />}
				{label}
			</Badge>
		));
