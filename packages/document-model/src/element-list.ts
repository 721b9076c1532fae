import type { Document } from './document';
import type { Element } from './element';
import type { Members } from './values';

/**
 * The elements of a document, a record or a list, in their order. They are made only as far as somebody asks for them:
 * of many fields and items few are ever shown.
 */
export class ElementList implements Iterable<Element> {
	readonly parent: Document | Element;
	readonly source: Members;
	/** The names of a record's fields. */
	readonly #names: string[] | undefined;
	readonly #elements: Element[] = [];
	/** All members have their element. From then on elements may come and go. */
	#isWhole = false;
	/** How many elements that remain have each name, as long as none of them changes. */
	#nameCounts: Map<string | number, number> | undefined;

	constructor(parent: Document | Element, source: Members) {
		this.parent = parent;
		this.source = source;
		if (!Array.isArray(source)) this.#names = Object.keys(source);
	}

	/** In a list the keys of the elements are their positions. */
	get isArray(): boolean {
		return Array.isArray(this.source);
	}

	/** The elements that exist already: what nobody asked for can't have changed. */
	get existing(): readonly Element[] {
		return this.#elements;
	}

	get size(): number {
		return this.#isWhole ? this.#elements.length : this.#memberCount;
	}

	*[Symbol.iterator](): Iterator<Element> {
		for (let position = 0; ; position++) {
			const element = this.at(position);
			if (!element) return;
			yield element;
		}
	}

	at(position: number): Element | undefined {
		return this.#make(position + 1)[position];
	}

	first(count: number): Element[] {
		return this.#make(count).slice(0, count);
	}

	get(key: string | number): Element | undefined {
		if (typeof key === 'number') return this.at(key);
		for (let position = 0; ; position++) {
			const element = this.at(position);
			if (!element || element.currentKey === key) return element;
		}
	}

	some(test: (element: Element) => boolean): boolean {
		return this.#all.some(test);
	}

	every(test: (element: Element) => boolean): boolean {
		return this.#all.every(test);
	}

	countNamed(key: string | number): number {
		if (!this.#nameCounts) {
			this.#nameCounts = new Map();
			for (const element of this) {
				if (element.isRemoved()) continue;
				this.#nameCounts.set(element.currentKey, (this.#nameCounts.get(element.currentKey) ?? 0) + 1);
			}
		}
		return this.#nameCounts.get(key) ?? 0;
	}

	/** To be called when an element has got another name, or is marked as removed. */
	forgetNames() {
		this.#nameCounts = undefined;
	}

	get firstElement(): Element | undefined {
		return this.#all[0];
	}

	get lastElement(): Element | undefined {
		return this.#all.at(-1);
	}

	findNext(element: Element): Element | undefined {
		const position = this.#all.indexOf(element);
		return position < 0 ? undefined : this.#all[position + 1];
	}

	findPrevious(element: Element): Element | undefined {
		return this.#all[this.#all.indexOf(element) - 1];
	}

	insertBeginning(key: string | number, value: unknown): Element {
		return this.#insert(0, key, value);
	}

	insertEnd(key: string | number, value: unknown): Element {
		return this.#insert(this.size, key, value);
	}

	insertBefore(anchor: Element, key: string | number, value: unknown): Element | undefined {
		const position = this.#all.indexOf(anchor);
		return position < 0 ? undefined : this.#insert(position, key, value);
	}

	insertAfter(anchor: Element, key: string | number, value: unknown): Element | undefined {
		const position = this.#all.indexOf(anchor);
		return position < 0 ? undefined : this.#insert(position + 1, key, value);
	}

	remove(element: Element): this {
		const position = this.#all.indexOf(element);
		if (position >= 0) {
			this.#all.splice(position, 1);
			this.forgetNames();
			this.#numberFrom(position);
		}
		return this;
	}

	/** Puts elements in a new order. The others stay behind those that they follow. */
	arrange(order: readonly Element[]) {
		const places = new Map(order.map((element, place) => [element, place]));
		let place = -1;
		for (const element of this.#all) {
			place = places.get(element) ?? place;
			places.set(element, place);
		}
		this.#all.sort((one, other) => Number(places.get(one)) - Number(places.get(other)));
	}

	get #all(): Element[] {
		return this.#make(Number.POSITIVE_INFINITY);
	}

	get #memberCount(): number {
		return this.#names?.length ?? (this.source as unknown[]).length;
	}

	#make(count: number): Element[] {
		const elements = this.#elements;
		if (this.#isWhole) return elements;
		const end = Math.min(count, this.#memberCount);
		while (elements.length < end) {
			const key = this.#names?.[elements.length] ?? elements.length;
			elements.push(this.parent.createChild(key, (this.source as Record<string, unknown>)[key]));
		}
		this.#isWhole = elements.length === this.#memberCount;
		return elements;
	}

	#insert(position: number, key: string | number, value: unknown): Element {
		const element = this.parent.createChild(this.isArray ? position : key, value, true);
		this.#all.splice(position, 0, element);
		this.forgetNames();
		this.#numberFrom(position + 1);
		element.setValid();
		return element;
	}

	#numberFrom(position: number) {
		if (this.isArray) for (let i = position; i < this.#all.length; i++) this.#all[i].currentKey = i;
	}
}
