/*
 * Builds, as the module loads, the class names that give placeholders the outlines of paragraphs,
 * lists, grids and tables. Components pick classes from the one object and join them with those of
 * the bars. The table header comes in a light and a dark version, so its user has to choose by
 * theme.
 */
import { palette } from '../foundation/palette';
import { css } from '../foundation/style-instance';
import { spacing } from '../tokens/tokens';

const { black, gray, white } = palette;

/**
 * Two entries, fullWidth and paragraph, are this same class, so a change here reaches both.
 */
const fullWidth = css({ width: '100%' });

/** Classes for placeholders that are made of several bars: paragraphs, lists, grids and tables. */
export const skeletonLayouts = {
	fullWidth,
	roundedBar: css({ width: '100%', borderRadius: spacing[150] }),
	paragraph: fullWidth,
	paragraphHeader: css({ width: 250, marginBottom: 20 }),
	paragraphLine: css({ marginBottom: spacing[400] }),
	paragraphLastLine: css({ width: 350 }),
	list: css({ width: '100%', padding: 0, margin: 0 }),
	threeColumns: css({ display: 'grid', width: '100%', gridTemplateColumns: '75px 1fr 75px', rowGap: 16 }),
	threeColumnsItem: css({
		'&:nth-child(even)': { gridColumn: '2 / -1' },
		'&:nth-child(odd)': { gridColumn: '1 / span 2' },
	}),
	twoColumns: css({ display: 'grid', width: '100%', gridTemplateColumns: '1fr 1fr', gap: '16px 20px' }),
	twoColumnsWideItem: css({ gridColumn: '1 / -1' }),
	table: css({ width: '100%', tableLayout: 'fixed' }),
	tableCell: css({ padding: '10px 40px 10px 8px' }),
	tableHeader: {
		light: css({ backgroundColor: white, boxShadow: `0 3px ${gray.light2}` }),
		dark: css({ backgroundColor: black, boxShadow: `0 3px ${gray.dark2}` }),
	},
	tableHeaderBar: css({ marginTop: 2 }),
	tableHeaderCell: css({ textAlign: 'left' }),
	tableHeaderText: css({ fontWeight: 600 }),
};
