/*
 * Describes which servers an operation may read from: a mode, with optional tag sets, a staleness
 * limit and hedging. A caller may give a mode's name or a ready instance, and `from` turns either
 * into an instance. The constructor checks the mode first and then what may go with it, so that
 * `toJSON` can copy the fields into a command without checks of its own.
 */
import type { Document } from '@gannet/bson';
import { VeltoInvalidArgumentError } from './errors';

/**
 * Each key equals its value, so the type of the same name, taken from the keys, covers the values
 * too.
 */
export const ReadPreferenceMode = Object.freeze({
	primary: 'primary',
	primaryPreferred: 'primaryPreferred',
	secondary: 'secondary',
	secondaryPreferred: 'secondaryPreferred',
	nearest: 'nearest',
} as const);
export type ReadPreferenceMode = keyof typeof ReadPreferenceMode;

export type TagSet = Record<string, string>;

export interface ReadPreferenceOptions {
	/** Secondaries that lag further behind aren't read from. */
	maxStalenessSeconds?: number;
	hedge?: { enabled?: boolean };
}

export type ReadPreferenceLike = ReadPreference | ReadPreferenceMode;

/** Which members of a replica set an operation may read from. */
export class ReadPreference {
	static readonly PRIMARY = ReadPreferenceMode.primary;
	static readonly PRIMARY_PREFERRED = ReadPreferenceMode.primaryPreferred;
	static readonly SECONDARY = ReadPreferenceMode.secondary;
	static readonly SECONDARY_PREFERRED = ReadPreferenceMode.secondaryPreferred;
	static readonly NEAREST = ReadPreferenceMode.nearest;

	/**
	 * These are built while the class is being defined, so `ReadPreferenceMode`, which `isValid`
	 * looks into, has to be initialised above it.
	 */
	static readonly primary = new ReadPreference('primary');
	static readonly primaryPreferred = new ReadPreference('primaryPreferred');
	static readonly secondary = new ReadPreference('secondary');
	static readonly secondaryPreferred = new ReadPreference('secondaryPreferred');
	static readonly nearest = new ReadPreference('nearest');

	readonly mode: ReadPreferenceMode;
	/** Tried in order; a server fits a set when it has all its tags, and any server fits an empty one. */
	declare readonly tags?: TagSet[];
	/**
	 * Only declared, like its neighbours, so that a limit that wasn't given is absent from the
	 * instance instead of being an own property with the value undefined.
	 */
	declare readonly maxStalenessSeconds?: number;
	declare readonly hedge?: { enabled?: boolean };

	constructor(mode: ReadPreferenceMode, tags?: TagSet | TagSet[], options: ReadPreferenceOptions = {}) {
		if (!ReadPreference.isValid(mode)) throw new VeltoInvalidArgumentError(`There is no read preference ${mode}`);
		const { maxStalenessSeconds, hedge } = options;
		this.mode = mode;
		if (tags) this.tags = Array.isArray(tags) ? tags : [tags];
		if (hedge) this.hedge = hedge;
		// -1 means no limit and is dropped, so it passes even with primary.
		if (maxStalenessSeconds !== undefined && maxStalenessSeconds !== -1) {
			// Written as a negation to turn away NaN along with 0 and -5.
			if (!(maxStalenessSeconds > 0)) {
				throw new VeltoInvalidArgumentError('maxStalenessSeconds must be greater than 0');
			}
			this.maxStalenessSeconds = maxStalenessSeconds;
		}
		if (mode !== 'primary') return;
		// Empty sets ask for nothing: `[{}]` passes with primary, `[{ dc: 'a' }]` fails.
		if (this.tags?.some(set => Object.keys(set).length)) {
			throw new VeltoInvalidArgumentError(
				'Tags choose among secondaries, so they don’t go with the read preference primary',
			);
		}
		if (this.maxStalenessSeconds !== undefined) {
			throw new VeltoInvalidArgumentError(
				'A primary is never stale, so maxStalenessSeconds doesn’t go with the read preference primary',
			);
		}
	}

	static isValid(mode: unknown): mode is ReadPreferenceMode {
		// Looks at own keys alone, so inherited names such as 'toString' are no modes.
		return Object.hasOwn(ReadPreferenceMode, String(mode));
	}

	static from(value: ReadPreferenceLike): ReadPreference;
	static from(value: ReadPreferenceLike | undefined): ReadPreference | undefined;
	static from(value: ReadPreferenceLike | undefined): ReadPreference | undefined {
		// A name is validated by the constructor; an instance comes back as the same object.
		return typeof value === 'string' ? new ReadPreference(value) : value;
	}

	/** Whether a server that isn't primary may answer. */
	secondaryOk(): boolean {
		return this.mode !== 'primary';
	}

	/** The form in which a command carries it. */
	toJSON(): Document {
		const { mode, tags, maxStalenessSeconds, hedge } = this;
		return {
			mode,
			...(tags && { tags }),
			...(maxStalenessSeconds !== undefined && { maxStalenessSeconds }),
			...(hedge && { hedge }),
		};
	}
}
