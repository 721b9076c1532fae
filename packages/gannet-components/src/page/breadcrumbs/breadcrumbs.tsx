import { Body, css, cx, palette, spacing } from '@gannet/kit/page';
import { Fragment } from 'react';
import { useDarkMode } from '../theme/dark-mode';
import { Icon } from '../wrappers/icon';
import { Link } from '../wrappers/links';

const { gray, green } = palette;

interface BreadcrumbsProps {
	/** From the outermost place to the one that is shown. */
	items: readonly { name: string; onClick: () => void }[];
	className?: string;
}

const trailStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100], minWidth: 0 });
const ellipsis = { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'pre' } as const;
const nameStyle = css({ ...ellipsis, minWidth: 0, fontWeight: 'bold' });
// Only long names are cut off, so that "local" can be told from "live" beside them.
const shortNameStyle = css({ flexShrink: 0 });
const longestShortName = 16;
const separatorStyle = css({ flexShrink: 0 });
const colors = {
	light: { link: css({ color: green.dark2 }), current: css({ color: gray.dark1 }) },
	dark: { link: css({ color: green.base }), current: css({ color: gray.base }) },
};

export function Breadcrumbs({ items, className }: BreadcrumbsProps) {
	const { link, current } = colors[useDarkMode() ? 'dark' : 'light'];
	return (
		<div data-testid="breadcrumbs" className={cx(trailStyle, className)}>
			{items.map(({ name, onClick }, index) => {
				const style = cx(nameStyle, name.length <= longestShortName && shortNameStyle);
				// The current item is known by its place: a collection may be called like its database.
				return index === items.length - 1 ? (
					<Body key={String(index)} title={name} className={cx(style, current)}>
						{name}
					</Body>
				) : (
					<Fragment key={String(index)}>
						<Link as="button" type="button" hideExternalIcon title={name} onClick={onClick} className={cx(style, link)}>
							{name}
						</Link>
						<Icon glyph="ChevronRight" size="small" role="presentation" fill={gray.light1} className={separatorStyle} />
					</Fragment>
				);
			})}
		</div>
	);
}
