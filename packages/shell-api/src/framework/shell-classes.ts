import { VeltoshInternalError } from '@gannet/shell-errors';
import { invalidArgument } from '../helpers/errors';
import type { Velto } from '../velto';
import { asPrintable, inspectHook, shellApiType, syntheticAsyncIterable } from './markers';
import type { ShellState } from './shell-state';

/**
 * What all objects of the shell share. Members whose names begin with "_" are not for scripts. State and connection lead to
 * passwords, so they are hidden from whoever prints an object.
 */
export abstract class ShellApiClass {
	readonly #instanceState?: ShellState;

	constructor(instanceState?: ShellState) {
		this.#instanceState = instanceState;
	}

	get _instanceState(): ShellState {
		if (this.#instanceState) return this.#instanceState;
		throw new VeltoshInternalError('Not supported on this value class');
	}

	/** The registration of a class puts its name here. */
	get [shellApiType](): string {
		throw new VeltoshInternalError('Shell API Type did not use decorators');
	}

	[asPrintable](): unknown {
		if (Array.isArray(this)) return [...this];
		return Object.fromEntries(Object.entries(this).filter(([name]) => !name.startsWith('_')));
	}
}

/** Objects that belong to a connection. */
export abstract class ShellApiWithVeltoClass extends ShellApiClass {
	readonly #velto: Velto;

	constructor(velto: Velto) {
		super();
		this.#velto = velto;
	}

	/** Asked for only when it is needed: in a shell without a connection that fails. */
	override get _instanceState(): ShellState {
		return this.#velto._instanceState;
	}

	get _velto(): Velto {
		return this.#velto;
	}

	toJSON(): unknown {
		return this[asPrintable]();
	}

	/** What leads to a connection would be stored as a heap of its inner parts. */
	toBSON(): never {
		const advice = syntheticAsyncIterable in this ? '. Did you mean to call .toArray() first?' : '';
		throw invalidArgument(`A ${this[shellApiType]} can't be stored in a document${advice}`);
	}

	/** A list of collections shows their names, and not what they are made of. */
	[inspectHook](): string {
		return `[${this[shellApiType]}]`;
	}
}

/** Plain records that calls give. */
export abstract class ShellApiValueClass extends ShellApiClass {
	get _velto(): never {
		throw new VeltoshInternalError('Not supported on this value class');
	}
}
