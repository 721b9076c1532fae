/**
 * Prefers `displayName` to `name`; an empty string counts as missing.
 */
export const nameOfComponent = ({ displayName, name }: { displayName?: string; name?: string }): string =>
	displayName || name || 'Component';
