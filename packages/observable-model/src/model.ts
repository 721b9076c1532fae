import { isPlainRecord, type PlainRecord } from '@gannet/gannet-utils';
import isEqual from 'lodash/isEqual';
import type { ModelCollection } from './model-collection';
import { TreeNode } from './tree-node';

/** A record among the values may be given in part. */
export type Changes<Values> = { [Name in keyof Values]?: Values[Name] | Partial<Values[Name]> };

type Change = [name: string, value: unknown];

/**
 * Makes the base class of models with these values, which can be read as properties. `set` changes them and tells of it:
 * "change:" and the name for each value that is different now, then one "change".
 *
 * A value whose default is a record keeps the fields that a change doesn't name, and its fields have events, too, such as
 * "change:build.version". `derivations` names getters of the class that follow from values, with those values; they have
 * events as well and stand in the model's JSON.
 */
export function defineModel<
	Values extends object,
	const Derivations extends Record<string, readonly (keyof Values & string)[]>,
>(modelType: string, defaults: Values, derivations: Derivations) {
	abstract class DefinedModel extends TreeNode {
		declare parent?: ModelCollection;
		/** Replaced by each change. */
		values: Readonly<Values>;
		/** The values before the last change. */
		previous: Readonly<Values>;
		#json?: object;

		constructor(values: Changes<Values> = {}) {
			super();
			this.values = this.previous = apply(values, defaults);
		}

		get modelType() {
			return modelType;
		}

		set(changes: Changes<Values>): void {
			const changed: Change[] = [];
			const values = apply(changes, this.values, changed);
			if (changed.length === 0) return;

			const names = changed.map(([name]) => name);
			const derived = Object.keys(derivations).filter(name => derivations[name].some(source => names.includes(source)));
			const read = (name: string) => this[name as keyof this];
			const before = derived.map(read);
			this.previous = this.values;
			this.values = values;
			this.#json = undefined;
			derived.forEach((name, index) => {
				const value = read(name);
				if (!isEqual(value, before[index])) changed.push([name, value]);
			});

			if (names.includes('_id')) this.parent?.takeRenamed(this);
			for (const [name, value] of changed) {
				this.emit(`change:${name}`, this, value);
				this.parent?.tellOfChange(this, name, value);
			}
			this.emit('change', this);
			this.parent?.tellOfChange(this);
		}

		/** A record of the values and what follows from them. It stays the same object until the next change. */
		toJSON(): Values & { readonly [Name in keyof Derivations]: Name extends keyof this ? this[Name] : never } {
			this.#json ??= {
				...this.values,
				...Object.fromEntries(Object.keys(derivations).map(name => [name, this[name as keyof this]])),
			};
			return this.#json as ReturnType<this['toJSON']>;
		}
	}

	const recordNames = Object.keys(defaults).filter(name => isPlainRecord(defaults[name as keyof Values]));

	/** Gives the values after some changes and lists what is different. */
	function apply(changes: object, values: Readonly<Values>, changed: Change[] = []): Values {
		const next = { ...values } as PlainRecord;
		for (const [name, given] of Object.entries(changes)) {
			const isRecord = recordNames.includes(name);
			if (!Object.hasOwn(defaults, name) || (isRecord && !given)) continue;
			const old = next[name];
			const value = isRecord ? { ...(old as object), ...given } : given;
			if (isEqual(value, old)) continue;
			next[name] = value;
			if (isRecord) {
				for (const [field, fieldValue] of Object.entries(value))
					if (!isEqual(fieldValue, (old as PlainRecord)[field])) changed.push([`${name}.${field}`, fieldValue]);
			}
			changed.push([name, value]);
		}
		return next as Values;
	}

	for (const name of Object.keys(defaults)) {
		Object.defineProperty(DefinedModel.prototype, name, {
			get(this: DefinedModel) {
				return this.values[name as keyof Values];
			},
		});
	}
	return DefinedModel as unknown as abstract new (
		values?: Changes<Values>,
	) => DefinedModel & Readonly<Values>;
}
