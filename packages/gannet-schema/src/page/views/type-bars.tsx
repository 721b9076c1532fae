import { css, cx, palette, spacing, useDarkMode } from '@gannet/gannet-components/page';
import type { AnalyzedType } from '@gannet/veltodb-schema';

const { blue, gray } = palette;

/** The type whose values a card shows. */
export interface ActiveType {
	type: AnalyzedType;
	/** A type of the elements of a list, not of the field itself. */
	isInArray: boolean;
}

interface TypeBarsProps {
	types: readonly AnalyzedType[];
	active: ActiveType;
	onActivate: (active: ActiveType) => void;
	/** Whether these are the types of the elements of a list. */
	isInArray?: boolean;
}

/** However rare a type is, its name can be read. Many of them take several lines. */
const listStyle = css({ display: 'flex', flexWrap: 'wrap', margin: 0, padding: 0, listStyle: 'none' });
const typeStyle = css({ minWidth: 'min-content' });
const barStyle = css({
	display: 'flex',
	flexDirection: 'column',
	gap: spacing[50],
	boxSizing: 'border-box',
	minWidth: '100%',
	margin: 0,
	padding: `${spacing[100]}px 1px`,
	border: 'none',
	background: 'none',
	color: 'inherit',
	font: 'inherit',
	fontSize: 11,
	lineHeight: '16px',
	textAlign: 'left',
});
const belowStyle = css({ flexDirection: 'column-reverse' });
const activatableStyle = css({ cursor: 'pointer' });
const nameStyle = css({
	minHeight: 16,
	overflow: 'hidden',
	textOverflow: 'ellipsis',
	whiteSpace: 'nowrap',
	textTransform: 'lowercase',
});
const shareStyle = css({ boxSizing: 'border-box', width: '100%', height: 5 });
const shareColors = {
	light: { plain: css({ backgroundColor: gray.base }), active: css({ backgroundColor: blue.base }) },
	dark: { plain: css({ backgroundColor: gray.dark1 }), active: css({ backgroundColor: blue.light1 }) },
};
const hollowStyle = css({ border: `1px solid ${gray.base}` });

function formatShare(share: number): string {
	const isNearEnd = (share > 0 && share < 0.01) || (share > 0.99 && share < 1);
	return `${(share * 100).toFixed(isNearEnd ? 1 : 0)}%`;
}

/** How often a field has each of its types. A click shows the values of one. */
export function TypeBars({ types, active, onActivate, isInArray = false }: TypeBarsProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	return (
		<ul className={listStyle} data-testid={isInArray ? undefined : 'schema-field-type-list'}>
			{types.map(type => {
				const { name, probability } = type;
				const isActive = active.isInArray === isInArray && active.type.name === name;
				const isAbsence = name === 'Undefined';
				const colors = shareColors[theme];
				const bar = {
					title: `${name} (${formatShare(probability)})`,
					className: cx(barStyle, isInArray && belowStyle, !isAbsence && activatableStyle),
					children: (
						<>
							<span className={nameStyle}>{name}</span>
							<span className={cx(shareStyle, isAbsence ? hollowStyle : colors[isActive ? 'active' : 'plain'])} />
						</>
					),
				};
				return (
					<li key={name} className={typeStyle} style={{ flex: `${probability * 100} 0 0` }}>
						{isAbsence ? (
							<div {...bar} />
						) : (
							<button
								{...bar}
								type="button"
								aria-label={bar.title}
								aria-pressed={isActive}
								onClick={() => onActivate({ type, isInArray })}
							/>
						)}
						{!isInArray && type.types && (
							<TypeBars types={type.types} active={active} onActivate={onActivate} isInArray />
						)}
					</li>
				);
			})}
		</ul>
	);
}
