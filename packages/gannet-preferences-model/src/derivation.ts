/** Why a preference can't be changed by the user */
export type PreferenceState = 'set-cli' | 'set-global' | 'hardcoded' | 'derived';

/** Preferences that others depend on */
type Gate = 'networkTraffic' | 'readOnly' | 'enableShell' | 'maxTimeMS' | 'protectConnectionStrings';

/**
 * Computes the effective value of a preference. Asked for the preference's own name, `value` and `state` answer with
 * what the layers say; asked for another, with its effective value and state. No derivation may lead back to itself.
 */
export type DeriveValue = (
	value: (key: string) => unknown,
	state: (key: string) => PreferenceState | undefined,
) => { value: boolean; state?: PreferenceState };

/** On only while each gate is on or off as it says; the first gate in the way also explains why it's locked. */
export const onlyWhile =
	(own: string, ...gates: [gate: Gate, required: boolean][]): DeriveValue =>
	(value, state) => {
		const closed = gates.find(([gate, required]) => Boolean(value(gate)) !== required)?.[0];
		return {
			value: Boolean(value(own)) && !closed,
			state: state(own) ?? (closed && (state(closed) ?? 'derived')),
		};
	};
