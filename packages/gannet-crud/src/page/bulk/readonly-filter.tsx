import type { Document } from '@gannet/bson';
import {
	Banner,
	css,
	cx,
	fontFamilies,
	InfoSprinkle,
	Label,
	palette,
	spacing,
	useDarkMode,
} from '@gannet/gannet-components/page';
import { useHasUnappliedText } from '@gannet/gannet-query-bar/page';
import { toJSString } from '@gannet/veltodb-query-parser';
import { useId } from 'react';

const { gray } = palette;
const headStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });
const boxStyle = css({
	marginTop: spacing[100],
	padding: `${spacing[100]}px ${spacing[200]}px`,
	border: '1px solid',
	borderRadius: 6,
	overflowX: 'auto',
	fontFamily: fontFamilies.code,
	fontSize: 13,
	whiteSpace: 'nowrap',
});
const boxColors = { light: css({ borderColor: gray.light2 }), dark: css({ borderColor: gray.dark2 }) };

/** The filter that the user sees behind the dialog may be another one by now. */
export const UnappliedTextNotice = () =>
	useHasUnappliedText('crud') && (
		<Banner variant="warning">
			The query bar says something else by now, which hasn't run. This change is for the documents that are shown.
		</Banner>
	);

/** The filter that decides which documents a bulk change is for. */
export function ReadonlyFilter({ queryLabel = 'Filter', filter }: { queryLabel?: string; filter: Document }) {
	const theme = useDarkMode() ? 'dark' : 'light';
	const id = useId();
	const text = toJSString(filter, 0) ?? '';
	return (
		<div>
			<div className={headStyle}>
				<Label id={id} htmlFor={`${id}-filter`}>
					{queryLabel}
				</Label>
				<InfoSprinkle>Return to the Documents tab to edit this query.</InfoSprinkle>
			</div>
			<section
				id={`${id}-filter`}
				aria-labelledby={id}
				// biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls has to be reached by the keyboard
				tabIndex={0}
				className={cx(boxStyle, boxColors[theme])}
				data-testid="readonly-filter"
			>
				{text === '{}' ? 'None' : text}
			</section>
		</div>
	);
}
