import { BsonTypeCaster } from '@gannet/bson-type-checker';
import { Emitter } from '@gannet/gannet-utils';
import { toCanonicalEJSONString } from './canonical-ejson';
import { holdsDecrypted, isDecrypted } from './decrypted-keys';
import type { Document } from './document';
import { ElementList } from './element-list';
import { type ElementEventArguments, ElementEvents } from './events';
import { copyMembers, type GenerateOptions, generate, generateArray } from './generate';
import { preserveTypes } from './types-from-text';
import {
	castToDate,
	defaultValueForType,
	isExpandable,
	isInternalFieldKey,
	isSameValue,
	type Members,
	readTyped,
	toTyped,
	typeOf,
} from './values';

/** How many elements of a document, a record or a list are shown at first. */
export const INITIAL_VISIBLE_ELEMENTS = 25;

let lastId = 0;

/** Tells elements and documents apart. */
export const createId = () => ++lastId;

/** Values of these types have no text that could be edited in place. */
const uneditableTypes = [
	...['Binary', 'Code', 'MinKey', 'MaxKey', 'Timestamp', 'BSONRegExp', 'RegExp', 'Undefined', 'Null', 'DBRef'],
];

/** Whether an element inside holds a mistake. Those that don't exist yet can't: nobody has looked at them. */
export const hasMistakes = ({ elements }: Document | Element): boolean =>
	Boolean(elements?.existing.some(element => element.hasMistakes()));

/** What was loaded or typed before the type was changed. */
interface Conversion {
	value: unknown;
	type: string;
	isValid: boolean;
	/** Whether the value is still the one that came with the document. */
	isOriginal: boolean;
}

/**
 * A field of a document or an item of a list, with its original key, value and type beside the current ones. An element
 * that came with the document stays in the tree: removing only marks it. One that was added leaves when it is removed
 * or reverted. Every change is told to the element's listeners first, then to those of each ancestor.
 */
export class Element extends Emitter<ElementEventArguments> {
	static readonly Events = ElementEvents;

	readonly #id = createId();
	readonly key: string | number;
	currentKey: string | number;
	/** The original value and the current one. A record or a list has neither, but null once it was edited into one. */
	readonly value: unknown;
	currentValue: unknown;
	readonly type: string;
	currentType: string;
	/** What holds the element. One that has left the tree has no parent. */
	parent: Element | Document | undefined;
	/** How deep the element stands: the fields of a document are at 0. */
	readonly level: number;
	readonly added: boolean;
	removed = false;
	/** Whether the field is really called "", and isn't just waiting for its name. */
	hasEmptyName = false;
	/** What a record or a list holds now. */
	elements: ElementList | undefined;
	/** The original record or list. */
	readonly originalExpandableValue: Members | undefined;
	/** The original value came encrypted. */
	readonly decrypted: boolean;
	currentTypeValid = true;
	invalidTypeMessage: string | undefined;
	expanded = false;
	maxVisibleElementsCount = INITIAL_VISIBLE_ELEMENTS;
	/** What the element held before its type was changed, until something else is typed. */
	#converted: Conversion | undefined;

	constructor(key: string | number, value: unknown, parent?: Element | Document, added = false) {
		super();
		this.key = this.currentKey = key;
		this.type = this.currentType = typeOf(value);
		this.parent = parent;
		this.level = parent ? parent.level + 1 : -1;
		this.added = added;
		this.decrypted = isDecrypted(parent instanceof Element ? parent.originalExpandableValue : parent?.doc, key);
		if (isExpandable(value)) {
			this.originalExpandableValue = value;
			this.elements = new ElementList(this, value);
		} else {
			this.value = toTyped(value);
			this.currentValue = this.value;
		}
	}

	get uuid(): string {
		return this.#id.toString(16);
	}

	createChild(key: string | number, value: unknown, added = false): Element {
		return new Element(key, value, this, added);
	}

	isRoot(): boolean {
		return false;
	}

	isAdded(): boolean {
		return this.added || Boolean(this.parent?.isAdded());
	}

	isRemoved(): boolean {
		return this.removed;
	}

	/** Whether an update would remove it, by itself or with what holds it. */
	isGoing(): boolean {
		return this.removed || (this.parent instanceof Element && this.parent.isGoing());
	}

	hasChangedKey(): boolean {
		return this.key !== this.currentKey;
	}

	/** Whether a field has another name than at first. Items of lists have positions, which change by themselves. */
	isRenamed(): boolean {
		return this.hasChangedKey() && !this.parent?.elements?.isArray;
	}

	isEdited(): boolean {
		return !this.isAdded() && (this.isRenamed() || this.#hasChangedValue() || this.currentType !== this.type);
	}

	isModified(): boolean {
		return (
			this.isAdded() ||
			this.isRemoved() ||
			this.isEdited() ||
			Boolean(this.elements?.existing.some(element => element.isModified()))
		);
	}

	isRevertable(): boolean {
		return this.isEdited() || this.isRemoved();
	}

	/** A record or a list that holds what it came with, though perhaps with changes inside. */
	hasOriginalElements(): boolean {
		return this.elements !== undefined && this.elements.source === this.originalExpandableValue;
	}

	hasAnyRemovedChild(): boolean {
		return Boolean(this.elements?.existing.some(element => element.isRemoved()));
	}

	isCurrentTypeValid(): boolean {
		return this.currentTypeValid;
	}

	/** Whether a field beside this one has the name. One that is going to be removed gives its name up. */
	isDuplicateKey(key: string | number): boolean {
		const siblings = this.parent?.elements;
		if (key === '' || !siblings || siblings.isArray) return false;
		return siblings.countNamed(key) > (this.currentKey === key && !this.removed ? 1 : 0);
	}

	/** Why the field can't be saved under its name: its value or another one would be lost. */
	get nameMistake(): string | undefined {
		const { currentKey, removed } = this;
		if (removed) return undefined;
		if (this.isDuplicateKey(currentKey)) return `Duplicate key "${currentKey}"`;
		return this.isUnnamed() && !(this.added && this.isBlank()) ? 'The field has no name yet.' : undefined;
	}

	/** Whether the value, or anything in it, can't be saved as it is. */
	hasMistakes(): boolean {
		if (this.removed) return false;
		// A field that was stored without a name can stay so.
		const isRenamed = this.added || this.hasChangedKey();
		return !this.currentTypeValid || (isRenamed && this.nameMistake !== undefined) || hasMistakes(this);
	}

	isLast(): boolean {
		return this.parent?.elements?.lastElement === this;
	}

	isBlank(): boolean {
		return this.currentKey === '' && this.currentValue === '';
	}

	/** Without a name nothing is written. An original field may have the empty name, though. */
	isUnnamed(): boolean {
		return this.currentKey === '' && !this.hasEmptyName && (this.added || this.hasChangedKey());
	}

	isValueDecrypted(): boolean {
		return this.decrypted;
	}

	containsDecryptedChildren(): boolean {
		return this.decrypted || holdsDecrypted(this.originalExpandableValue);
	}

	isInternalField(): boolean {
		if (this.parent instanceof Element) return this.parent.isInternalField();
		return this.parent !== undefined && isInternalFieldKey(this.currentKey);
	}

	isParentEditable(): boolean {
		return !(this.parent instanceof Element) || this.parent.#isKeyLegallyEditable();
	}

	#isKeyLegallyEditable(): boolean {
		const isId = this.currentKey === '_id' && Boolean(this.parent?.isRoot());
		return this.isParentEditable() && (this.isAdded() || !(isId || this.isInternalField()));
	}

	isKeyEditable(): boolean {
		return this.#isKeyLegallyEditable() && !this.containsDecryptedChildren();
	}

	isValueEditable(): boolean {
		return this.#isKeyLegallyEditable() && !uneditableTypes.includes(this.currentType);
	}

	isRemovable(): boolean {
		return !this.parent?.isRemoved();
	}

	isNotActionable(): boolean {
		return ((this.key === '_id' || this.isInternalField()) && !this.isAdded()) || !this.isRemovable();
	}

	getRoot(): Element | Document | undefined {
		return this.parent instanceof Element ? (this.parent.getRoot() ?? this.parent) : this.parent;
	}

	get(key: string | number): Element | undefined {
		return this.elements?.get(key);
	}

	at(position: number): Element | undefined {
		return this.elements?.at(position);
	}

	nextElement(): Element | undefined {
		return this.parent?.elements?.findNext(this);
	}

	previousElement(): Element | undefined {
		return this.parent?.elements?.findPrevious(this);
	}

	edit(value: unknown) {
		if (!this.#holds(value)) this.#converted = undefined;
		this.currentType = typeOf(value);
		if (isExpandable(value)) {
			this.#replaceElements(value);
			this.currentValue = null;
			if (this.#isHeard('Element::Valid')) for (const element of this.elements ?? []) element.#announce();
		} else {
			this.#replaceElements(undefined);
			this.currentValue = value;
		}
		this.setValid();
		this._bubbleUp('Element::Edited', this);
	}

	/** Keeps a text as it is typed. It becomes a value of the element's type when the editing of it is completed. */
	editText(text: unknown) {
		if (!this.#holds(readTyped(text, this.currentType))) this.#converted = undefined;
		this.currentValue = text;
		this.setValid();
		this._bubbleUp('Element::Edited', this);
	}

	rename(key: string | number) {
		this.currentKey = key;
		this.parent?.elements?.forgetNames();
		this._bubbleUp('Element::Edited', this);
	}

	/** Converts what was last loaded or typed. Whoever comes back to its type gets it back. */
	changeType(type: string) {
		if (this.currentType === type && (this.elements || typeOf(this.currentValue) === type)) {
			if (!this.currentTypeValid) this.setValid();
			return;
		}
		this.#converted ??= {
			value: this.generateObject(),
			type: this.currentType,
			isValid: this.currentTypeValid,
			isOriginal: !this.#isValueModified(),
		};
		const source = this.#converted;
		if (source.type === type && source.isValid) {
			this.#giveBack(source);
			return;
		}
		try {
			if (type === 'Object' || type === 'Array') {
				this.edit(defaultValueForType(type));
				this.insertPlaceholder();
			} else {
				this.edit(type === 'Date' ? castToDate(source.value) : BsonTypeCaster.cast(source.value, type));
			}
		} catch (error) {
			this.#giveBack(source);
			this.setInvalid(this.currentValue, type, (error as Error).message);
		}
		this.#converted = source;
	}

	/** Gives plain numbers the types that the same fields have in `other`. */
	preserveType(other: Element) {
		const value = this.generateObject();
		const preserved = preserveTypes(value, other.generateObject());
		if (preserved !== value) this.edit(preserved);
	}

	setValid() {
		this.currentTypeValid = true;
		this.invalidTypeMessage = undefined;
		this._bubbleUp('Element::Valid', this);
	}

	setInvalid(value: unknown, type: string, message: string) {
		this.currentValue = value;
		this.currentType = type;
		this.currentTypeValid = false;
		this.invalidTypeMessage = message;
		this._bubbleUp('Element::Invalid', this);
	}

	insertAfter(anchor: Element, key: string | number, value: unknown): Element | undefined {
		return this.#tellAdded(this.#insertableElements().insertAfter(anchor, key, value));
	}

	insertEnd(key: string | number, value: unknown): Element {
		return this.#tellAdded(this.#insertableElements().insertEnd(key, value));
	}

	/** Adds an element that the user is going to fill in. */
	insertPlaceholder(): Element {
		const last = this.elements?.isArray ? this.elements.lastElement : undefined;
		return this.insertEnd('', last ? defaultValueForType(last.currentType) : '');
	}

	insertSiblingPlaceholder(): Element | undefined {
		const value = this.parent?.elements?.isArray ? defaultValueForType(this.currentType) : '';
		return this.parent?.insertAfter(this, '', value);
	}

	remove() {
		this.revert();
		this.removed = true;
		this.parent?.elements?.forgetNames();
		if (this.parent) this.#tellRemoved(this.parent);
	}

	revert() {
		if (this.added) {
			this.#leave();
		} else {
			// The position of an item is that of its place in the list, whatever it was at first.
			if (!this.parent?.elements?.isArray) this.currentKey = this.key;
			this.parent?.elements?.forgetNames();
			this.removed = false;
		}
		this.#restoreValue();
		this._bubbleUp('Element::Reverted', this);
	}

	cancel() {
		for (const element of [...(this.elements?.existing ?? [])]) element.cancel();
		if (this.isModified()) this.revert();
	}

	generateObject(options?: GenerateOptions): unknown {
		if (!this.elements) return this.#finishedValue();
		if (this.elements.existing.length === 0 && !options?.excludeInternalFields)
			return copyMembers(this.elements.source);
		return this.elements.isArray ? generateArray(this.elements, options) : generate(this.elements, options);
	}

	generateOriginalObject(options?: GenerateOptions): unknown {
		if (!this.originalExpandableValue) return this.value;
		if (this.isAdded()) return defaultValueForType(this.type);
		return new Element(this.key, this.originalExpandableValue, this.parent).generateObject(options);
	}

	toEJSON(source: 'current' | 'original' = 'current', options?: { indent?: number }): string {
		return toCanonicalEJSONString(
			source === 'original' ? this.generateOriginalObject() : this.generateObject(),
			options,
		);
	}

	/** Shows what the element holds, and with `deep` also what stands inside of that. */
	expand(deep = false) {
		if (!this.elements) return;
		this.expanded = true;
		if (deep) for (const element of this.elements) element.expand(true);
		this.emit('Element::Expanded', this);
		this.emitVisibleElementsChanged();
	}

	collapse() {
		if (!this.elements) return;
		const wasExpanded = this.expanded;
		this.expanded = false;
		for (const element of this.elements.existing) element.collapse();
		this.emit('Element::Collapsed', this);
		if (wasExpanded) this._bubbleUp('Element::VisibleElementsChanged', this, this.getRoot());
	}

	getVisibleElements(): Element[] {
		return this.elements && this.expanded ? this.elements.first(this.maxVisibleElementsCount) : [];
	}

	setMaxVisibleElementsCount(count: number) {
		if (!this.elements) return;
		this.maxVisibleElementsCount = count;
		this.emitVisibleElementsChanged();
	}

	/** How many rows the editor shows for all that the element holds. */
	getTotalVisibleElementsCount(): number {
		return this.getVisibleElements().reduce((sum, element) => sum + 1 + element.getTotalVisibleElementsCount(), 0);
	}

	emitVisibleElementsChanged() {
		if (this.expanded) this._bubbleUp('Element::VisibleElementsChanged', this, this.getRoot());
	}

	_bubbleUp<Name extends keyof ElementEventArguments>(event: Name, ...args: ElementEventArguments[Name]) {
		// The value before the change of the type is forgotten once something is typed into the new record.
		if (event === 'Element::Edited' && args[0] !== this) this.#converted = undefined;
		this.emit(event, ...args);
		this.parent?._bubbleUp(event, ...args);
	}

	#isHeard(event: keyof ElementEventArguments): boolean {
		const { parent } = this;
		if (this.listenerCount(event) > 0) return true;
		return parent instanceof Element ? parent.#isHeard(event) : Boolean(parent?.listenerCount(event));
	}

	/** Tells that the element and all inside it are there and valid, for which all of it has to be made. */
	#announce() {
		this.setValid();
		for (const element of this.elements ?? []) element.#announce();
	}

	#isValueModified(): boolean {
		const isEdited = this.currentType !== this.type || this.#hasChangedValue();
		return this.added || isEdited || Boolean(this.elements?.existing.some(element => element.isModified()));
	}

	#restoreValue() {
		this.currentType = this.type;
		this.currentValue = this.value;
		this.#replaceElements(this.originalExpandableValue);
		this.#converted = undefined;
		this.setValid();
	}

	#giveBack({ value, isOriginal }: Conversion) {
		if (!isOriginal) return this.edit(value);
		this.#restoreValue();
		this._bubbleUp('Element::Edited', this);
	}

	/** Whether this is the element's value already, perhaps as a text. Of records and lists nobody knows. */
	#holds(value: unknown): boolean {
		return !this.elements && this.currentTypeValid && isSameValue(this.#finishedValue(), value);
	}

	#hasChangedValue(): boolean {
		return !isSameValue(this.value, this.#finishedValue());
	}

	/** The current value. A text that is still being typed counts as what it is going to be. */
	#finishedValue(): unknown {
		const { currentValue, currentType, currentTypeValid } = this;
		const isTyped = typeof currentValue === 'string' && currentTypeValid;
		return isTyped ? readTyped(currentValue, currentType) : currentValue;
	}

	#insertableElements(): ElementList {
		if (!this.elements) throw new Error('Cannot insert values on non-array/non-object elements');
		return this.elements;
	}

	#tellAdded<Added extends Element | undefined>(element: Added): Added {
		element?._bubbleUp('Element::Added', element, this);
		this.emitVisibleElementsChanged();
		return element;
	}

	#tellRemoved(parent: Element | Document) {
		this._bubbleUp('Element::Removed', this, parent);
		parent.emitVisibleElementsChanged();
	}

	#leave() {
		const { parent } = this;
		if (!parent) return;
		this.#withdrawErrors();
		parent.elements?.remove(this);
		this.#tellRemoved(parent);
		this.parent = undefined;
	}

	#replaceElements(members: Members | undefined) {
		for (const element of this.elements?.existing ?? []) element.#withdrawErrors();
		this.elements = members && new ElementList(this, members);
	}

	/**
	 * What leaves the tree is no error any more: whoever counts those hears it. The element itself stays invalid, as its text
	 * can't be read, and its row may be drawn once more.
	 */
	#withdrawErrors() {
		for (const element of this.elements?.existing ?? []) element.#withdrawErrors();
		if (!this.currentTypeValid) this._bubbleUp('Element::Valid', this);
	}
}
