/*
 * Draws a random choice of values and keeps their indexes, not the values, in its state. The
 * choice thus survives a render caused by a changed filter, and changes when the user asks for
 * other values. Values that can go into the filter become buttons, the others plain text.
 */
import { plainText } from '@gannet/bson-type-checker';
import { css, cx, Icon, IconButton, palette, spacing, useDarkMode } from '@gannet/gannet-components/page';
import { matchesDistinctValue } from '@gannet/veltodb-query-parser';
import type { AnalyzedType } from '@gannet/veltodb-schema';
import sampleSize from 'lodash/sampleSize';
import { useState } from 'react';
import type { FieldCondition } from '../charts/choices';

const { black, gray, green, white } = palette;

const shownValues = 20;

const listStyle = css({ display: 'flex', alignItems: 'flex-start', gap: spacing[200] });
/**
 * Without the zero minimum, a long value could keep this box from shrinking beside the refresh
 * button.
 */
const valuesStyle = css({ display: 'flex', flexWrap: 'wrap', gap: spacing[100], minWidth: 0 });
const valueStyle = css({
	boxSizing: 'border-box',
	maxWidth: '100%',
	minHeight: 24,
	margin: 0,
	padding: '2px 8px',
	border: '1px solid',
	borderRadius: 6,
	font: 'inherit',
	fontSize: 12,
	lineHeight: '18px',
	textAlign: 'left',
	whiteSpace: 'pre-wrap',
	overflowWrap: 'anywhere',
});
const choosableStyle = css({ cursor: 'pointer' });
const colors = {
	light: css({ backgroundColor: gray.light3, borderColor: gray.light2, color: black }),
	dark: css({ backgroundColor: gray.dark3, borderColor: gray.dark2, color: white }),
};
const chosenColors = {
	light: css({ backgroundColor: green.dark2, borderColor: green.dark2, color: white }),
	dark: css({ backgroundColor: green.light1, borderColor: green.light1, color: black }),
};

/** Some of the values of a type that hardly repeat. Each can be put into the filter. */
export function ValueList({ type, field, condition, changeQuery }: FieldCondition & { type: AnalyzedType }) {
	const { values = [], cutTexts } = type;
	// Indexes also find the matching entry in cutTexts, and stay distinct as keys if two values
	// are equal. With 3 values, all of 0, 1 and 2 are picked, in random order.
	const pick = () => sampleSize([...values.keys()], shownValues);
	// React calls pick itself, for the first state here and again on refresh.
	const [places, setPlaces] = useState(pick);
	const theme = useDarkMode() ? 'dark' : 'light';
	return (
		<div className={listStyle}>
			<div className={valuesStyle}>
				{places.map(place => {
					const value = values[place];
					const text = plainText(value);
					// A cut text is not the whole value, so it gets an ellipsis and no button.
					if (!changeQuery || cutTexts?.[place]) {
						return (
							<span key={place} className={cx(valueStyle, colors[theme])}>
								{cutTexts?.[place] ? `${text}…` : text}
							</span>
						);
					}
					// Derived from the current condition, so the highlight follows filter changes
					// made elsewhere too.
					const isChosen = matchesDistinctValue(condition, value);
					return (
						<button
							key={place}
							type="button"
							aria-label={isChosen ? `Remove ${text} from query` : `Add ${text} to query`}
							className={cx(valueStyle, choosableStyle, isChosen ? chosenColors[theme] : colors[theme])}
							onClick={({ shiftKey }) =>
								changeQuery(shiftKey ? 'toggleDistinctValue' : 'setValue', { field, value, unsetIfSet: true })
							}
						>
							{text}
						</button>
					);
				})}
			</div>
			<IconButton aria-label="Refresh sample values" title="Refresh sample values" onClick={() => setPlaces(pick)}>
				<Icon glyph="Refresh" />
			</IconButton>
		</div>
	);
}
