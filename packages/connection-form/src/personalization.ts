import { ConnectionString } from '@gannet/connection-string';

/** How the user tells the connection from others. */
export interface PersonalizationOptions {
	name: string;
	/** A code of the palette, or "no-color". */
	color?: string;
	isFavorite: boolean;
	/** The name is the user's own; it no longer follows the hosts. */
	isNameDirty: boolean;
}

export interface PersonalizationUpdate {
	type: 'update-connection-personalization';
	name?: string;
	color?: string;
	isFavorite: boolean;
	isNameDirty?: boolean;
}

export const personalize = (
	current: PersonalizationOptions,
	{ name, color, isFavorite, isNameDirty }: PersonalizationUpdate,
): PersonalizationOptions => ({
	name: name ?? current.name,
	color: color || current.color,
	isFavorite,
	isNameDirty: isNameDirty || current.isNameDirty,
});

/** Calls a connection after its hosts until the user has named it. */
export function nameAfterHosts(current: PersonalizationOptions, connectionString: string): PersonalizationOptions {
	if (current.isNameDirty) return current;
	try {
		return { ...current, name: new ConnectionString(connectionString).hosts.join(',') };
	} catch {
		return current;
	}
}
