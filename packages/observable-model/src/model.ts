import { isPlainRecord, type PlainRecord } from '@gannet/gannet-utils';
import isEqual from 'lodash/isEqual';
import type { ModelCollection } from './model-collection';
import { TreeNode } from './tree-node';

/** A record among the values may be given in part. */
export type Changes<Values> = { [Name in keyof Values]?: Values[Name] | Partial<Values[Name]> };

/**
 * Makes the base class of models with these values and what `derive` makes of them, all readable as properties. `set`
 * changes values and tells of it: "change:" and the name for each one that is different now, then one "change". Listeners
 * get the model and the value.
 *
 * A value whose default is a record keeps the fields that a change doesn't name, and its fields have events, too, such as
 * "change:build.version".
 */
export function defineModel<Values extends object, Derived extends object>(
	modelType: string,
	defaults: Values,
	derive: (values: Readonly<Values>) => Derived,
) {
	type AllValues = Readonly<Values & Derived>;
	const recordNames = Object.keys(defaults).filter(name => isPlainRecord(defaults[name as keyof Values]));
	const allDefaults: AllValues = { ...defaults, ...derive(defaults) };

	/** Gives the values after some changes and names what is different. */
	function change(values: AllValues, changes: object, changed?: string[]): AllValues {
		const next = { ...values } as PlainRecord;
		const put = (name: string, value: unknown) => {
			if (isEqual(value, next[name])) return;
			next[name] = value;
			changed?.push(name);
		};
		for (const name of Object.keys(changes)) {
			const value = (changes as PlainRecord)[name];
			if (!Object.hasOwn(defaults, name)) continue;
			if (!recordNames.includes(name)) {
				put(name, value);
			} else if (value) {
				const old = next[name] as PlainRecord;
				for (const [field, fieldValue] of Object.entries(value))
					if (!isEqual(fieldValue, old[field])) changed?.push(`${name}.${field}`);
				put(name, { ...old, ...value });
			}
		}
		const derived = derive(next as Values) as PlainRecord;
		for (const name of Object.keys(derived)) put(name, derived[name]);
		return next as AllValues;
	}

	class DefinedModel extends TreeNode {
		declare parent?: ModelCollection;
		/** Replaced at each change. */
		values: AllValues;
		/** The values before the last change. */
		previous: AllValues;

		constructor(values: Changes<Values> = {}) {
			super();
			this.values = this.previous = change(allDefaults, values);
		}

		get modelType() {
			return modelType;
		}

		set(changes: Changes<Values>): void {
			const changed: string[] = [];
			const values = change(this.values, changes, changed);
			if (changed.length === 0) return;
			this.previous = this.values;
			this.values = values;
			if (changed.includes('_id')) this.parent?.takeRenamed(this);
			for (const name of changed) {
				const value = values[name as keyof AllValues];
				this.emit(`change:${name}`, this, value);
				this.parent?.tellOfChange(this, name, value);
			}
			this.emit('change', this);
			this.parent?.tellOfChange(this);
		}

		toJSON(): AllValues {
			return this.values;
		}
	}

	for (const name of Object.keys(allDefaults)) {
		Object.defineProperty(DefinedModel.prototype, name, {
			get(this: DefinedModel) {
				return this.values[name as keyof AllValues];
			},
		});
	}
	return DefinedModel as new (
		values?: Changes<Values>,
	) => DefinedModel & AllValues;
}
