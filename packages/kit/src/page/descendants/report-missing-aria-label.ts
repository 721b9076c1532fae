/** Tells the developer that a component without visible text has no accessible name. */
export function reportMissingAriaLabel(
	props: { 'aria-label'?: string; 'aria-labelledby'?: string },
	componentName?: string,
): void {
	if (props['aria-label'] || props['aria-labelledby']) return;
	const to = componentName ? ` to ${componentName}` : '';
	console.error(`For screen-reader accessibility, aria-label or aria-labelledby must be provided${to}.`);
}
