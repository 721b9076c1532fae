import { Emitter } from '@gannet/gannet-utils';

/** Anything in a tree of models: a model, or a collection of them. */
export abstract class TreeNode extends Emitter {
	/** Tells what kind of model this is without importing its class. */
	abstract readonly modelType: string;
	/** The collection that a model is in, or the model that a collection belongs to. */
	parent?: TreeNode;

	findAncestor<Ancestor extends TreeNode>(modelType: Ancestor['modelType']): Ancestor | undefined {
		let node = this.parent;
		while (node && node.modelType !== modelType) node = node.parent;
		return node as Ancestor | undefined;
	}

	/** Without a name it removes the listeners of everything below, too. */
	override removeAllListeners(name?: string): this {
		for (const one of name ? [name] : this.eventNames()) super.removeAllListeners(one);
		return this;
	}
}
