/** In pixels. */
export const chartWidth = 520;
export const chartHeight = 145;
export const plotWidth = chartWidth - 95;
export const plotHeight = chartHeight - 70;

export const strokeWidth = 2;
/** The handle above the line that marks a moment stands out of the plot by half of this. */
export const bubbleWidth = 8;
export const surfaceWidth = plotWidth + bubbleWidth;
export const surfaceHeight = plotHeight + bubbleWidth / 2;
