import { readSettled } from '@gannet/gannet-utils';
import { forEachInParts } from './in-parts';
import { TreeNode } from './tree-node';

/** What a collection needs of its members. */
export interface Member extends TreeNode {
	readonly _id: string;
	set(values: object): void;
	toJSON(): object;
}

type ValuesOf<Model extends Member> = Parameters<Model['set']>[0] & { _id: string };

/**
 * Models by `_id`, sorted by it. The collection has its members' events, too, and everything above it has them under the
 * collection's name: "add:collections", "remove:collections", "change:collections", "change:collections.status".
 */
export abstract class ModelCollection<Model extends Member = Member> extends TreeNode implements Iterable<Model> {
	protected abstract readonly name: string;
	protected abstract readonly Member: new (
		values: ValuesOf<Model>,
	) => Model;
	#members: readonly Model[] = [];
	#byId: ReadonlyMap<string, Model> = new Map();
	/** How often single members have come, gone or got another id. */
	#edits = 0;

	constructor(override readonly parent: TreeNode) {
		super();
	}

	get length(): number {
		return this.#members.length;
	}

	get(id: string): Model | undefined {
		return this.#byId.get(id);
	}

	at(index: number): Model | undefined {
		return this.#members.at(index);
	}

	map<T>(callback: (model: Model, index: number) => T): T[] {
		return this.#members.map(callback);
	}

	[Symbol.iterator](): Iterator<Model> {
		return this.#members[Symbol.iterator]();
	}

	toJSON(): ReturnType<Model['toJSON']>[] {
		return this.#members.map(model => model.toJSON() as ReturnType<Model['toJSON']>);
	}

	/**
	 * Makes the members those of the list. Members that are here already keep what the list doesn't say. Nothing is told
	 * before all are there.
	 */
	async set(list: readonly ValuesOf<Model>[]): Promise<void> {
		const made = new Map<string, Model>();
		await forEachInParts(list, values => {
			if (!this.#byId.has(values._id)) made.set(values._id, this.#createMember(values));
		});
		const old = this.#byId;
		this.#arrange(list.flatMap(({ _id }) => old.get(_id) ?? made.get(_id) ?? []));
		for (const model of old.values()) if (!this.#byId.has(model._id)) this.#release(model);
		const added = this.#members.filter(({ _id }) => !old.has(_id));
		await forEachInParts(added, model => model.parent && this.#tell('add', model));
		await forEachInParts(list, values => old.get(values._id)?.set(values));
	}

	/** Does the same with a list that is read. It is read again when members are added, removed or renamed meanwhile. */
	async load(read: () => Promise<readonly ValuesOf<Model>[]>): Promise<void> {
		await this.set(await readSettled(() => this.#edits, read));
	}

	add(values: ValuesOf<Model>): Model {
		this.#edits++;
		const model = this.#createMember(values);
		this.#arrange([...this.#members, model]);
		this.#tell('add', model);
		return model;
	}

	/** Gives the model that was removed, if there was one. */
	remove(id: string): Model | undefined {
		const model = this.#byId.get(id);
		if (model) {
			this.#edits++;
			this.#arrange(this.#members.filter(other => other !== model));
			this.#release(model);
		}
		return model;
	}

	/** Called by a member with a new `_id`: it takes the place of any other one with that. */
	takeRenamed(model: TreeNode): void {
		this.#edits++;
		this.#arrange([...this.#members.filter(other => other !== model), model as Model]);
	}

	/** Called by a member that has changed, for each value and at the end without a name. */
	tellOfChange(model: TreeNode, name?: string, value?: unknown): void {
		this.#tell('change', model, name, value);
	}

	override removeAllListeners(name?: string): this {
		if (name === undefined) for (const model of this.#members) model.removeAllListeners();
		return super.removeAllListeners(name);
	}

	#createMember(values: ValuesOf<Model>): Model {
		const model = new this.Member(values);
		model.parent = this;
		return model;
	}

	#arrange(models: Model[]): void {
		const byId = new Map(models.map(model => [model._id, model]));
		this.#members = [...byId.keys()].sort().map(id => byId.get(id) as Model);
		this.#byId = byId;
	}

	#release(model: Model): void {
		this.#tell('remove', model);
		model.parent = undefined;
	}

	#tell(event: 'add' | 'remove' | 'change', model: TreeNode, name?: string, value?: unknown): void {
		this.emit(name ? `${event}:${name}` : event, model, value);
		const eventAbove = name ? `${event}:${this.name}.${name}` : `${event}:${this.name}`;
		for (let node: TreeNode | undefined = this.parent; node; node = node.parent) node.emit(eventAbove, model, value);
	}
}
