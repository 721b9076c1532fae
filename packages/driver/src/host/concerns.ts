import type { Document } from '@gannet/bson';

export const ReadConcernLevel = Object.freeze({
	local: 'local',
	available: 'available',
	majority: 'majority',
	linearizable: 'linearizable',
	snapshot: 'snapshot',
} as const);
export type ReadConcernLevel = keyof typeof ReadConcernLevel;

export type ReadConcernLike = ReadConcern | { level: ReadConcernLevel } | ReadConcernLevel;

/** How far data must have spread through a replica set before it is read. */
export class ReadConcern {
	readonly level: ReadConcernLevel;

	constructor(level: ReadConcernLevel) {
		this.level = level;
	}

	static from(value: ReadConcernLike | undefined): ReadConcern | undefined {
		if (value === undefined || value instanceof ReadConcern) return value;
		const level = typeof value === 'string' ? value : value.level;
		return level === undefined ? undefined : new ReadConcern(level);
	}

	toJSON(): Document {
		return { level: this.level };
	}
}

interface WriteConcernSettings {
	w?: number | string;
	journal?: boolean;
	j?: boolean;
	wtimeoutMS?: number;
	wtimeout?: number;
}
export type WriteConcernLike = WriteConcern | WriteConcernSettings | number | string;

/** How far a write must have spread through a replica set before it counts as done. */
export class WriteConcern {
	/** 0 asks for no answer at all. */
	declare readonly w?: number | string;
	declare readonly journal?: boolean;
	declare readonly wtimeoutMS?: number;

	constructor(w?: number | string, wtimeoutMS?: number, journal?: boolean) {
		if (w !== undefined) this.w = typeof w === 'string' && /^\d+$/.test(w) ? Number(w) : w;
		if (wtimeoutMS !== undefined) this.wtimeoutMS = wtimeoutMS;
		if (journal !== undefined) this.journal = journal;
	}

	static from(value: WriteConcernLike | undefined): WriteConcern | undefined {
		if (value === undefined || value instanceof WriteConcern) return value;
		if (typeof value !== 'object') return new WriteConcern(value);
		const concern = new WriteConcern(value.w, value.wtimeoutMS ?? value.wtimeout, value.journal ?? value.j);
		return Object.keys(concern).length ? concern : undefined;
	}

	/** The form in which a command carries it. */
	toJSON(): Document {
		const { w, journal, wtimeoutMS } = this;
		return {
			...(w !== undefined && { w }),
			...(wtimeoutMS !== undefined && { wtimeout: wtimeoutMS }),
			...(journal !== undefined && { j: journal }),
		};
	}
}
