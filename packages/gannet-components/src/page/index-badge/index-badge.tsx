import { Badge, BadgeVariant, css, spacing } from '@gannet/kit/page';
import { IndexIcon } from '../graphics/index-icon';

interface IndexKey {
	field: string;
	/** 1, −1 or the kind of the index. */
	value: unknown;
}

const badgeStyle = css({ gap: spacing[100], textTransform: 'none', whiteSpace: 'pre' });
const listStyle = css({
	display: 'inline-flex',
	gap: spacing[100],
	margin: `${spacing[200]}px 0`,
	padding: `0 ${spacing[1600]}px`,
});

export const IndexBadge = ({ field, value }: IndexKey) => (
	<Badge variant={BadgeVariant.LightGray} role="listitem" data-testid={`${field}-key`} className={badgeStyle}>
		{field}
		<IndexIcon direction={value} />
	</Badge>
);

/** The keys of an index in their order. */
export const IndexKeysBadge = ({
	keys,
	'data-testid': testId,
}: {
	keys: readonly IndexKey[];
	'data-testid'?: string;
}) => (
	// biome-ignore lint/a11y/useSemanticElements: badges are no list items of their own.
	<div role="list" data-testid={testId} className={listStyle}>
		{keys.map(({ field, value }) => (
			<IndexBadge key={field} field={field} value={value} />
		))}
	</div>
);
