import { type Document, Timestamp } from '@gannet/bson';
import { CommandError } from '../errors';

export interface Change {
	kind: 'insert' | 'update' | 'replace' | 'delete' | 'drop' | 'rename';
	namespace: string;
	to?: string;
	before?: Document;
	after?: Document;
}

export interface LoggedChange extends Change {
	/** How many changes there have been, this one included. */
	number: number;
	time: Date;
}

const most = 10_000;

/** What happened to the documents, for those who watch them now or come back later. */
export class ChangeLog {
	#changes: LoggedChange[] = [];
	#wake: (() => void)[] = [];
	/** The number of the last change. */
	last = 0;

	constructor(readonly now: () => Date) {}

	add(change: Change) {
		this.#changes.push({ ...change, number: ++this.last, time: this.now() });
		if (this.#changes.length > 2 * most) this.#changes = this.#changes.slice(-most);
		for (const wake of this.#wake.splice(0)) wake();
	}

	after(number: number): LoggedChange[] {
		const first = this.#changes[0]?.number ?? this.last + 1;
		if (number < first - 1)
			throw new CommandError(
				286,
				'Resume of change stream was not possible, as the resume point may no longer be in the oplog.',
			);
		return this.#changes.slice(number - first + 1);
	}

	/** The last change before the moment. */
	lastBefore({ t, i }: Timestamp): number {
		return (
			this.#changes.findLast(({ number, time }) => {
				const seconds = Math.floor(time.getTime() / 1000);
				return seconds < t || (seconds === t && number < i);
			})?.number ?? (this.#changes[0]?.number ?? this.last + 1) - 1
		);
	}

	/** Settles when something happens. */
	next(): Promise<void> {
		return new Promise(resolve => this.#wake.push(resolve));
	}

	/** The number counts up within a second and beyond, so no two moments are the same. */
	timestampOf(time: Date, number = this.last): Timestamp {
		return new Timestamp({ t: Math.floor(time.getTime() / 1000), i: Math.max(1, number) });
	}
}
