import { BsonTypeCaster } from '@gannet/bson-type-checker';
import { createElementEditors, type Document, defaultValueForType, type Element } from '@gannet/document-model';
import { getContainer, type TablePlace } from '../store/grid-store';

export const editedTypes: string[] = BsonTypeCaster.castableTypes(true);

/** The field of a column in one document. */
export const findElement = (container: Document | Element | undefined, key: string): Element | undefined =>
	container?.elements?.get(container.elements.isArray ? Number(key) : key);

/** Whether a record or list has room for the field of a column: lists have it for their items and one behind them. */
export function canHold(container: Document | Element | undefined, key: string): boolean {
	const { elements } = container ?? {};
	return elements !== undefined && !(elements.isArray && Number(key) > elements.size);
}

const createEditor = (element: Element) => {
	const editors = createElementEditors(element);
	return editors[element.currentType as keyof typeof editors] ?? editors.Standard;
};

/** The editing of one cell, from its opening on. A cell without a value gets one, which goes again unless it is changed. */
export class CellEdit {
	readonly container: Document | Element;
	readonly element: Element;
	readonly isItem: boolean;
	readonly isNaming: boolean;
	readonly #wasEmpty: boolean;
	#isChanged = false;
	#editor: ReturnType<typeof createEditor>;

	constructor(doc: Document, place: TablePlace, key: string, columnType: string) {
		this.container = getContainer(doc, place) as Document | Element;
		this.isItem = Boolean(this.container.elements?.isArray);
		const existing = findElement(this.container, key);
		this.#wasEmpty = !existing;
		const type = columnType === 'Mixed' ? 'String' : columnType;
		this.element = existing ?? this.container.insertEnd(key, defaultValueForType(type));
		this.isNaming = !this.isItem && this.element.isUnnamed();
		this.#editor = createEditor(this.element);
		this.#editor.start();
	}

	get canEditValue(): boolean {
		return !this.element.elements && this.element.isValueEditable();
	}

	get text(): string {
		return this.#editor.value();
	}

	get nameMistake(): string | undefined {
		return this.isNaming ? this.element.nameMistake : undefined;
	}

	/** The key that opened the cell is the first one of what the user types. */
	begin(character: string) {
		if (this.isNaming) this.rename(character);
		else if (this.canEditValue) this.edit(character);
	}

	rename(name: string) {
		this.#isChanged = true;
		this.element.rename(name);
	}

	edit(text: string) {
		this.#isChanged = true;
		this.#editor.edit(text);
	}

	/** In a new field, and where it can't stay a text, text in brackets becomes what it describes, if it describes anything. */
	paste(text: string) {
		this.edit(text);
		if (!this.element.added && this.element.isCurrentTypeValid()) return;
		try {
			this.#editor.paste(text);
		} catch {
			return;
		}
		this.#follow();
	}

	changeType(type: string) {
		this.#isChanged = true;
		this.element.changeType(type);
		for (const child of [...(this.element.elements ?? [])])
			if (child.currentValue === '' && child.added) child.remove();
		this.#follow();
	}

	finish() {
		this.#editor.complete();
		if (this.#wasEmpty && !this.#isChanged) this.element.revert();
		// Two fields can't have one name: the new one loses it, and waits for another.
		else if (this.nameMistake) this.element.rename('');
	}

	#follow() {
		this.#editor = createEditor(this.element);
		this.#editor.start();
	}
}
