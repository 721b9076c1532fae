import { checkJSON, EJSON } from '@gannet/bson';
import { BsonTypeCaster, type CastableType, plainText } from '@gannet/bson-type-checker';
import type { Element } from './element';
import { readTyped, typeOf } from './values';

/** Stands between an input and the element whose value is typed or pasted there. */
export class StandardEditor {
	readonly element: Element;
	/** The type that the element had when the editor was made. */
	readonly type: string;
	editing = false;

	constructor(element: Element) {
		this.element = element;
		this.type = element.currentType;
	}

	start() {
		this.editing = true;
	}

	complete() {
		this.editing = false;
	}

	/** What can't be a value of the element's type stays there as it is, marked as invalid. */
	edit(input: unknown) {
		const { element } = this;
		try {
			this.accept(input);
		} catch (error) {
			element.setInvalid(input, element.currentType, (error as Error).message);
		}
	}

	/** Text in brackets becomes the record or list that it describes; when it describes none, this throws. */
	paste(text: string) {
		if (!/^[[{][\s\S]+[\]}]$/.test(text)) {
			this.edit(text);
			return;
		}
		checkJSON(text);
		this.element.edit(EJSON.parse(text, { relaxed: false }));
		this.element._bubbleUp('Element::Converted', this.element);
	}

	/** The text to show. */
	value(): string {
		return plainText(this.element.currentValue);
	}

	/** How many characters wide the input has to be. */
	size(_editing?: boolean): number {
		return Math.max(plainText(this.element.currentValue).length, 1);
	}

	protected accept(input: unknown) {
		this.element.edit(BsonTypeCaster.cast(input, this.element.currentType));
	}
}

/** Keeps what is typed as text until the editing is completed, so that nobody's "1." becomes a 1 under their hands. */
abstract class TypedTextEditor extends StandardEditor {
	protected abstract readonly valueType: CastableType;

	override complete() {
		super.complete();
		const { element, valueType } = this;
		// The element may have another type by now: what was pasted may be a record.
		const isTyped = element.currentType === valueType && element.isCurrentTypeValid();
		if (isTyped && typeOf(element.currentValue) !== valueType) element.edit(readTyped(element.currentValue, valueType));
	}

	/** Refuses a text that couldn't become a value in the end. */
	protected override accept(input: unknown) {
		readTyped(input, this.valueType);
		this.element.editText(input);
	}
}

export class Decimal128Editor extends TypedTextEditor {
	protected readonly valueType = 'Decimal128';
}

export class Int32Editor extends TypedTextEditor {
	protected readonly valueType = 'Int32';
}

export class Int64Editor extends TypedTextEditor {
	protected readonly valueType = 'Int64';
}

export class DoubleEditor extends TypedTextEditor {
	protected readonly valueType = 'Double';
}

export class ObjectIdEditor extends TypedTextEditor {
	protected readonly valueType = 'ObjectId';

	override start() {
		super.start();
		if (this.element.isCurrentTypeValid()) this.edit(this.value());
	}
}

export class DateEditor extends TypedTextEditor {
	protected readonly valueType = 'Date';

	override start() {
		super.start();
		// A date that the language can't show stays what it is until another one is typed.
		const isShown = !Number.isNaN(Number(this.element.currentValue));
		if (this.element.isCurrentTypeValid() && isShown) this.edit(this.#dateText());
	}

	override value(): string {
		return this.editing ? super.value() : this.#dateText();
	}

	override size(editing = false): number {
		return editing ? super.size() : this.#dateText().length;
	}

	/** The date in the form in which it is edited, or what stands there instead of one. */
	#dateText(): string {
		const { element } = this;
		if (!element.isCurrentTypeValid()) return super.value();
		const date = BsonTypeCaster.cast(element.currentValue, 'Date');
		return Number.isNaN(date.getTime()) ? String(date) : date.toISOString().replace('Z', '+00:00');
	}
}

// Texts, null and undefined are edited like any other value.
export { StandardEditor as NullEditor, StandardEditor as StringEditor, StandardEditor as UndefinedEditor };

const editorClasses = {
	DateEditor,
	StandardEditor,
	StringEditor: StandardEditor,
	Decimal128Editor,
	DoubleEditor,
	Int32Editor,
	Int64Editor,
	NullEditor: StandardEditor,
	UndefinedEditor: StandardEditor,
	ObjectIdEditor,
};

/** The editors of one element: that of its current type serves it, else "Standard". */
export const createElementEditors = Object.assign(
	(element: Element) => ({
		Standard: new StandardEditor(element),
		String: new StandardEditor(element),
		Decimal128: new Decimal128Editor(element),
		Date: new DateEditor(element),
		Double: new DoubleEditor(element),
		Int32: new Int32Editor(element),
		Int64: new Int64Editor(element),
		Null: new StandardEditor(element),
		Undefined: new StandardEditor(element),
		ObjectId: new ObjectIdEditor(element),
	}),
	editorClasses,
);
