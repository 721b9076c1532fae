import type { Token } from './tokens';

/** A token stands in the tree where a rule of the grammar has matched it. */
export type ParseNode = RuleNode | Token;

/**
 * What a rule of the grammar has matched. Its kind is the rule's name, or that of the alternative for rules whose
 * alternatives have names: `FuncCallExpression` is a kind of `SingleExpression`.
 */
export class RuleNode {
	parent: RuleNode | undefined;
	readonly kind: string;
	readonly baseKind: string;
	readonly children: readonly ParseNode[];

	constructor(kind: string, children: readonly ParseNode[], baseKind = kind) {
		this.kind = kind;
		this.baseKind = baseKind;
		this.children = children;
		for (const child of children) if (child instanceof RuleNode) child.parent = this;
	}

	/** The kind as error messages name it. */
	get kindName(): string {
		return `${this.kind}Context`;
	}

	/** All of its tokens without what stands between them. */
	get text(): string {
		return this.children.map(child => child.text).join('');
	}

	/** Its piece of the input, with white space and comments. */
	get source(): string {
		const { input, start } = edge(this, 0);
		return input.slice(start, edge(this, -1).end);
	}

	childrenOf(kind: string): RuleNode[] {
		return this.children.filter(
			(child): child is RuleNode => child instanceof RuleNode && (child.kind === kind || child.baseKind === kind),
		);
	}

	/** The child of a kind, which the grammar says is there. */
	child(kind: string, index = 0): RuleNode {
		const child = this.childrenOf(kind)[index];
		if (!child) throw new Error(`${this.kind} has no ${kind}`);
		return child;
	}
}

/** The first or the last token of a node that has any at that end. */
function edge(node: ParseNode, side: 0 | -1): Token {
	return node instanceof RuleNode ? edge(node.children.at(side) as ParseNode, side) : node;
}
