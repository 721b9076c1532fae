// biome-ignore lint/suspicious/noExplicitAny: listeners of untyped events state the arguments they expect
type AnyArguments = any[];

/** The arguments of each event, by its name. */
export type EventMap<Events> = { [Name in keyof Events]: unknown[] };

export type AnyEvents = Record<string, AnyArguments>;

/** Anything that can be listened to. */
// biome-ignore lint/suspicious/noExplicitAny: without a list of events, it may have any
export interface Subscribable<Events = any> {
	/** Only the compiler looks at it. */
	readonly events?: Events;
	on(name: string, listener: (...args: AnyArguments) => void): unknown;
	removeListener(name: string, listener: (...args: AnyArguments) => void): unknown;
}

interface Entry {
	listener: (...args: AnyArguments) => void;
	once: boolean;
}

/** What emitters without listeners share: of the many in a large document most never get one. */
const noEntries = new Map<never, Entry[]>();

/**
 * Events delivered at once, in the order of subscription. `Events` maps each name to its arguments; without it any
 * name carries anything. A listener that fails stops the delivery, and its error reaches the emitting code.
 */
export class Emitter<Events extends EventMap<Events> = AnyEvents> {
	declare readonly events?: Events;
	#entries: Map<keyof Events, Entry[]> = noEntries;

	on<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): this {
		return this.#add(name, { listener, once: false });
	}

	once<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): this {
		return this.#add(name, { listener, once: true });
	}

	removeListener<Name extends keyof Events>(name: Name, listener: (...args: Events[Name]) => void): this {
		const entry = this.#entries.get(name)?.findLast(entry => entry.listener === listener);
		if (entry) this.#remove(name, entry);
		return this;
	}

	removeAllListeners(name: keyof Events): this {
		this.#entries.delete(name);
		return this;
	}

	emit<Name extends keyof Events>(name: Name, ...args: Events[Name]): void {
		for (const entry of this.#entries.get(name) ?? []) {
			// A nested emission of the same event may have used it up.
			if (entry.once && !this.#remove(name, entry)) continue;
			entry.listener(...args);
		}
	}

	listeners<Name extends keyof Events>(name: Name): ((...args: Events[Name]) => void)[] {
		return (this.#entries.get(name) ?? []).map(entry => entry.listener);
	}

	listenerCount(name: keyof Events): number {
		return this.#entries.get(name)?.length ?? 0;
	}

	eventNames(): (keyof Events)[] {
		return [...this.#entries.keys()];
	}

	// Lists are replaced, never changed, so that a running emission keeps the one it began with.
	#add(name: keyof Events, entry: Entry): this {
		if (this.#entries === noEntries) this.#entries = new Map();
		this.#entries.set(name, [...(this.#entries.get(name) ?? []), entry]);
		return this;
	}

	#remove(name: keyof Events, entry: Entry): boolean {
		const entries = this.#entries.get(name) ?? [];
		const rest = entries.filter(other => other !== entry);
		if (rest.length > 0) this.#entries.set(name, rest);
		else this.#entries.delete(name);
		return rest.length < entries.length;
	}
}
