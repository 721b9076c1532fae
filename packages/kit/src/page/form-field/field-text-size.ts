import { css } from '../foundation/style-instance';
import { bodyFontSizes, type ControlSize, textScales } from '../tokens/tokens';

const small = css(textScales.body1);
const large = css(textScales.large);
const byBodySize = {
	[bodyFontSizes.Body1]: small,
	[bodyFontSizes.Body2]: css({ fontSize: bodyFontSizes.Body2, lineHeight: '20px' }),
};

/** Class for the texts around a control: only the default size follows the base font size. */
export function fieldTextSize(size: ControlSize, bodyFontSize: keyof typeof byBodySize): string {
	if (size === 'large') return large;
	return size === 'default' ? byBodySize[bodyFontSize] : small;
}
