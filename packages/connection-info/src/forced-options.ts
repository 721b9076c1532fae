import type { ConnectionString } from '@gannet/connection-string';

/** What the settings put into every connection */
export type ForcedOptions = readonly (readonly [name: string, value: string])[];

const isCredential = (name: string) => name === 'username' || name === 'password';

/** What the settings force takes the place of what the connection string says. An option may be forced more than once. */
export function applyForcedOptions(connectionString: ConnectionString, forced: ForcedOptions): ConnectionString {
	for (const [name] of forced) if (!isCredential(name)) connectionString.searchParams.delete(name);
	for (const [name, value] of forced) {
		if (isCredential(name)) connectionString[name as 'username' | 'password'] = encodeURIComponent(value);
		else connectionString.searchParams.append(name, value);
	}
	return connectionString;
}

interface SignInPreferences {
	getPreferences(): { forceConnectionOptions?: ForcedOptions; username?: string; password?: string };
	getPreferenceStates(): Promise<{ username?: string; password?: string }>;
}

/**
 * What the settings put into the connection that the program is started with. Its user name and password count only when the
 * administrator has set them: what stands on the command line was typed for this very server.
 */
export async function getForcedAtStart(preferences: SignInPreferences): Promise<ForcedOptions> {
	const { forceConnectionOptions = [], username, password } = preferences.getPreferences();
	const states = await preferences.getPreferenceStates();
	const credentials = Object.entries({ username, password }).flatMap(([name, value]) =>
		value && states[name as 'username' | 'password'] === 'set-global' ? [[name, value] as const] : [],
	);
	return [...credentials, ...forceConnectionOptions];
}
