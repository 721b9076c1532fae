/*
 * Shows the sub-tab's label and, next to it, an icon with a tooltip while the collection's
 * sharding status calls for attention. The status is read from the store and looked up in `marks`,
 * which settles both whether a mark appears and which glyph, title and colour it gets. A status
 * without an entry there gives undefined, so only the label is left.
 */
import { css, Icon, palette, spacing, Tooltip, useDarkMode } from '@gannet/gannet-components/page';
import { globalWritesStore, type ShardingStatus } from '../state/store';

/**
 * Holds the whole colour family, since the shade is only picked on rendering: `base` in dark mode,
 * `dark2` otherwise.
 */
const warning = { glyph: 'Warning', title: 'warning', family: palette.red } as const;
const important = { glyph: 'ImportantWithCircle', title: 'important', family: palette.yellow } as const;

/** The statuses in which there is something for the user to do or to know. */
const marks: { readonly [Status in ShardingStatus]?: typeof warning | typeof important } = {
	LOADING_ERROR: warning,
	SHARDING_ERROR: warning,
	SHARD_KEY_MISMATCH: warning,
	SHARD_KEY_INVALID: warning,
	UNSHARDED: important,
	SHARDING: important,
	INCOMPLETE_SHARDING_SETUP: important,
};

const titleStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100] });
const markStyle = css({ display: 'flex' });

/** The name of the sub-tab, with a mark when the collection needs attention. */
export function GlobalWritesTabTitle() {
	const mark = marks[globalWritesStore.useSelector(({ status }) => status)];
	const isDark = useDarkMode();
	return (
		<div className={titleStyle} data-testid="global-writes-tab-title">
			Global Writes{' '}
			{mark && (
				<Tooltip
					align="bottom"
					justify="middle"
					trigger={
						<span className={markStyle}>
							<Icon glyph={mark.glyph} title={mark.title} fill={isDark ? mark.family.base : mark.family.dark2} />
						</span>
					}
				>
					Collections in Skyloft Global Clusters with Skyloft-managed sharding must be configured with a compound shard
					key made up of both a 'location' field and an identifier field that you provide. Please configure sharding
					here.
				</Tooltip>
			)}
		</div>
	);
}
