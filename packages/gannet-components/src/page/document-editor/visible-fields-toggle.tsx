/*
 * Draws up to two text buttons under a long list of fields: one asks for a larger number of shown
 * fields, the other goes back to the smallest. It keeps no state itself. Both counts come from the
 * caller, each click hands the wanted total to `onSizeChange`, and the labels follow once the
 * caller passes that total back as `currentSize`.
 */
import { INITIAL_VISIBLE_ELEMENTS } from '@gannet/document-model';
import { css, cx, type GlyphName, spacing } from '@gannet/kit/page';
import type { CSSProperties } from 'react';
import { Icon } from '../wrappers/icon';
import { Link } from '../wrappers/links';
import { codeText } from './row-layout';

interface VisibleFieldsToggleProps {
	showHideButton?: boolean;
	buttonClassName?: string;
	/** The record or list that the fields belong to, unless it is the document. */
	parentFieldName?: string;
	/** How many fields may show now. */
	currentSize: number;
	totalSize: number;
	minSize?: number;
	/** How many more show at each click. */
	step?: number;
	style?: CSSProperties;
	onSizeChange: (size: number) => void;
}

const rowStyle = css({ display: 'flex', gap: spacing[200], paddingTop: spacing[200] });
const buttonStyle = css(codeText, {
	display: 'flex',
	alignItems: 'center',
	padding: 0,
	border: 'none',
	background: 'none',
	'& > span': { display: 'flex', alignItems: 'center', gap: spacing[100] },
});

/** Shows more of many fields, or fewer again. */
export function VisibleFieldsToggle({
	showHideButton = true,
	buttonClassName,
	parentFieldName,
	currentSize,
	totalSize,
	minSize = INITIAL_VISIBLE_ELEMENTS,
	step = 1000,
	style,
	onSizeChange,
}: VisibleFieldsToggleProps) {
	// The last step is shorter. With 1500 fields, 25 shown and a step of 1000, the button offers
	// 1000 and asks for 1025; after that it offers the remaining 475.
	const more = Math.min(totalSize - currentSize, step);
	// Hiding goes back to `minSize` in one click, however many steps led here: with 1025 shown and
	// a `minSize` of 25 it hides 1000.
	const fewer = showHideButton ? currentSize - minSize : 0;
	if (more <= 0 && fewer <= 0) return null;

	const place = parentFieldName ? ` in ${parentFieldName}` : '';
	// `size` is the new total to show, not the difference that the label names.
	const renderButton = (testId: string, glyph: GlyphName, text: string, size: number) => (
		<Link
			as="button"
			type="button"
			hideExternalIcon
			aria-label={text}
			data-testid={testId}
			className={cx(buttonStyle, buttonClassName)}
			onClick={() => onSizeChange(size)}
		>
			<Icon glyph={glyph} size="small" role="presentation" />
			{text}
		</Link>
	);
	const nameFields = (count: number) => (count === 1 ? 'field' : 'fields');
	return (
		<div className={rowStyle} style={style}>
			{more > 0 &&
				renderButton(
					'show-more-fields-button',
					'CaretDown',
					`Show ${more} more ${nameFields(more)}${place}`,
					currentSize + more,
				)}
			{fewer > 0 &&
				renderButton(
					'hide-fields-button',
					'CaretUp',
					`Hide ${fewer} ${nameFields(fewer)}${place}`,
					currentSize - fewer,
				)}
		</div>
	);
}
