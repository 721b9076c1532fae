import { Binary, checkJSON, EJSON } from '@gannet/bson';
import { plainText } from '@gannet/bson-type-checker';
import { Emitter, isPlainRecord } from '@gannet/gannet-utils';
import isEqual from 'lodash/isEqual';
import { toCanonicalEJSONString } from './canonical-ejson';
import {
	gatherSpecifiedFields,
	generateUpdateDoc,
	getQueryForOriginalKeysAndValuesForSpecifiedFields,
	type QueryOptions,
	RecordOf,
	recursivelyGatherFieldsAndValuesForUpdate,
} from './document-update-builder';
import { createId, Element, hasMistakes, INITIAL_VISIBLE_ELEMENTS } from './element';
import { ElementList } from './element-list';
import { type DocumentEventArguments, DocumentEvents, type ElementEventArguments } from './events';
import { type GenerateOptions, generate } from './generate';
import { preserveTypes, restoreValues } from './types-from-text';
import { isExpandable } from './values';

type PlainDocument = Record<string, unknown>;

/** The root of the elements of one document, with the state of the card that shows it. */
export class Document extends Emitter<DocumentEventArguments> {
	static readonly Events = DocumentEvents;

	readonly uuid = createId().toString(16);
	readonly type = 'Document';
	readonly currentType = 'Document';
	readonly level = -1;
	/** What the document was made from. */
	readonly doc: PlainDocument;
	/** A clone isn't on the server: all its fields count as added. */
	readonly cloned: boolean;
	readonly elements: ElementList;
	/** In bytes, if somebody measured it. */
	size: number | null = null;
	expanded = false;
	maxVisibleElementsCount = INITIAL_VISIBLE_ELEMENTS;
	editing = false;
	markedForDeletion = false;
	/** An update is under way: what is typed now wouldn't be in it. */
	updating = false;
	/** The text of the JSON view while it isn't saved. */
	modifiedEJSONString: string | null = null;
	/** The fields have taken over an order that was written as text. */
	#isArranged = false;

	constructor(doc: PlainDocument, cloned = false) {
		super();
		this.doc = doc;
		this.cloned = cloned;
		this.elements = new ElementList(this, doc);
	}

	static FromEJSON(text: string): Document {
		return fromValue(readWritten(text));
	}

	/** One document for each item of a list, or the one that the text describes. */
	static FromEJSONArray(text: string): Document[] {
		const value = readWritten(text);
		return (Array.isArray(value) ? value : [value]).map(fromValue);
	}

	createChild(key: string | number, value: unknown, added = this.cloned): Element {
		return new Element(key, value, this, added);
	}

	isRoot(): boolean {
		return true;
	}

	isAdded(): boolean {
		return false;
	}

	isRemoved(): boolean {
		return false;
	}

	isModified(): boolean {
		return this.hasNewOrder() || this.#touchedElements().some(element => element.isModified());
	}

	/** Whether a part of it can't be saved as it is. */
	hasMistakes(): boolean {
		return hasMistakes(this);
	}

	get(key: string | number): Element | undefined {
		return this.elements.get(key);
	}

	/** The element at a path of keys and positions. */
	getChild(path: (string | number)[]): Element | undefined {
		let found: Document | Element | undefined = this;
		for (const key of path) found = found?.elements?.isArray ? found.elements.at(Number(key)) : found?.get(key);
		return found instanceof Element ? found : undefined;
	}

	getId(): unknown {
		return this.get('_id')?.generateObject() ?? null;
	}

	/** A text for the id, null without one. The ids 1 and "1" have the same. */
	getStringId(): string | null {
		const id = this.get('_id');
		if (!id) return null;
		return id.elements ? JSON.stringify(id.generateObject()) : plainText(id.value);
	}

	insertBeginning(key: string, value: unknown): Element {
		return this.#tellAdded(this.elements.insertBeginning(key, value));
	}

	insertEnd(key: string, value: unknown): Element {
		return this.#tellAdded(this.elements.insertEnd(key, value));
	}

	insertAfter(anchor: Element, key: string | number, value: unknown): Element | undefined {
		return this.#tellAdded(this.elements.insertAfter(anchor, key, value));
	}

	/** Adds a field that the user is going to fill in. */
	insertPlaceholder(): Element {
		return this.insertEnd('', '');
	}

	/** Takes over the fields of another document, and their order, which is going to replace this one on the server. */
	apply(other: Document | PlainDocument) {
		const fields = other instanceof Document ? other.generateObject() : other;
		const kept = Object.entries(fields).map(([key, value]) => {
			const element = this.get(key) ?? this.insertEnd(key, value);
			if (element.isRemoved()) element.revert();
			if (!holds(element, value)) element.edit(value);
			element.hasEmptyName = key === '';
			return element;
		});
		const isKept = new Set(kept);
		for (const element of [...this.elements]) if (!isKept.has(element)) element.remove();
		this.#arrange(kept);
		this.#isArranged = true;
	}

	/**
	 * Text doesn't tell all types of numbers apart. This document, read back from the edited text of `other`, gets the
	 * types that the same fields have there.
	 */
	preserveTypes(other: Document) {
		const before = other.generateObject();
		this.#changeValues((value, key) => preserveTypes(value, before[key]));
	}

	/** Gives whatever the user left as it was in the text of `other` the value that it has there. */
	restoreValues(other: Document) {
		const before = other.generateObject();
		const untouched = EJSON.parse(other.toEJSON(), { relaxed: false });
		this.#changeValues((value, key) =>
			Object.hasOwn(untouched, key) ? restoreValues(value, before[key], untouched[key]) : value,
		);
	}

	generateObject(options?: GenerateOptions): PlainDocument {
		return generate(this.elements, options);
	}

	generateOriginalObject(options?: GenerateOptions): PlainDocument {
		return this.cloned ? {} : new Document(this.doc).generateObject(options);
	}

	toEJSON(source: 'current' | 'original' = 'current', options?: { indent?: number }): string {
		return toCanonicalEJSONString(
			source === 'original' ? this.generateOriginalObject() : this.generateObject(),
			options,
		);
	}

	/** An update of just the changed fields, and a query that finds the document only while nobody else changed them. */
	generateUpdateUnlessChangedInBackgroundQuery(options?: QueryOptions) {
		const { originalFields, newFields } = recursivelyGatherFieldsAndValuesForUpdate(this, options);
		const fields = [...originalFields, ...gatherSpecifiedFields(new Document(this.doc), options)];
		return {
			// The id as it was read: the user may have given another field its name.
			query: { _id: this.doc._id, ...getQueryForOriginalKeysAndValuesForSpecifiedFields(fields) },
			updateDoc: generateUpdateDoc(newFields),
		};
	}

	/** Whether the text has put fields where an update of the changed ones would leave none. */
	hasNewOrder(): boolean {
		if (!this.#isArranged) return false;
		const names = Object.keys(this.generateObject());
		const originals = Object.keys(this.doc).filter(name => names.includes(name));
		const added = names.filter(name => !Object.hasOwn(this.doc, name)).sort();
		return !isEqual(names, [...originals, ...added]);
	}

	/** A query that finds the document only while nobody has changed anything in it. */
	getQueryForOriginal(options?: QueryOptions): PlainDocument {
		const { _id, ...others } = this.doc;
		const alwaysIncludeKeys = Object.keys(others).map(key => [key]);
		const fields = gatherSpecifiedFields(new Document(this.doc), { ...options, alwaysIncludeKeys, isExact: true });
		const conditions = getQueryForOriginalKeysAndValuesForSpecifiedFields([
			{ path: [], value: new RecordOf(Object.keys(this.doc).length) },
			...fields,
		]);
		return { _id, ...conditions };
	}

	/** A query for the original values of the fields in `alwaysIncludeKeys`. */
	getQueryForOriginalKeysAndValuesForSpecifiedKeys(options?: QueryOptions): PlainDocument {
		return getQueryForOriginalKeysAndValuesForSpecifiedFields(gatherSpecifiedFields(new Document(this.doc), options));
	}

	/** How many binary values of the document as it came are UUIDs of the old and of the present kind. */
	findUUIDs() {
		const counts = { subtype3Count: 0, subtype4Count: 0 };
		const count = (value: unknown) => {
			if (isExpandable(value)) for (const member of Object.values(value)) count(member);
			else if (!(value instanceof Binary)) return;
			else if (value.subtype === Binary.SUBTYPE_UUID_OLD) counts.subtype3Count++;
			else if (value.subtype === Binary.SUBTYPE_UUID) counts.subtype4Count++;
		};
		count(this.doc);
		return counts;
	}

	cancel() {
		for (const element of this.#touchedElements()) element.cancel();
		if (this.#isArranged) this.#arrange(Object.keys(this.doc).flatMap(key => this.get(key) ?? []));
		this.#isArranged = false;
		this.emit('Document::Cancel');
	}

	expand() {
		this.expanded = true;
		for (const element of this.elements) element.expand(true);
		this.emit('Document::Expanded');
		this.emitVisibleElementsChanged();
	}

	collapse() {
		this.expanded = false;
		for (const element of this.elements.existing) element.collapse();
		this.emit('Document::Collapsed');
		this.emitVisibleElementsChanged();
	}

	getVisibleElements(): Element[] {
		return this.elements.first(this.maxVisibleElementsCount);
	}

	setMaxVisibleElementsCount(count: number) {
		this.maxVisibleElementsCount = count;
		this.emitVisibleElementsChanged();
	}

	getTotalVisibleElementsCount(): number {
		return this.getVisibleElements().reduce((sum, element) => sum + 1 + element.getTotalVisibleElementsCount(), 0);
	}

	emitVisibleElementsChanged() {
		this.emit('Document::VisibleElementsChanged', this);
	}

	startEditing() {
		if (this.editing) return;
		this.editing = true;
		this.emit('Document::EditingStarted');
	}

	finishEditing() {
		if (!this.editing) return;
		this.editing = false;
		this.modifiedEJSONString = null;
		this.emit('Document::EditingFinished');
	}

	markForDeletion() {
		if (this.markedForDeletion) return;
		this.markedForDeletion = true;
		this.emit('Document::MarkedForDeletion');
	}

	finishDeletion() {
		if (!this.markedForDeletion) return;
		this.markedForDeletion = false;
		this.emit('Document::DeletionFinished');
	}

	onUpdateStart() {
		this.updating = true;
		this.emit('Document::UpdateStarted');
	}

	onUpdateSuccess(updatedDocument: PlainDocument) {
		this.updating = false;
		this.emit('Document::UpdateSuccess', updatedDocument);
		this.finishEditing();
	}

	onUpdateBlocked() {
		this.updating = false;
		this.emit('Document::UpdateBlocked');
	}

	onUpdateError(error: Error & { errInfo?: unknown }) {
		this.updating = false;
		this.emit('Document::UpdateError', error, error.errInfo);
	}

	onRemoveStart() {
		this.emit('Document::RemoveStarted');
	}

	onRemoveSuccess() {
		this.emit('Document::RemoveSuccess');
		this.finishDeletion();
	}

	onRemoveError(error: Error & { errInfo?: unknown }) {
		this.emit('Document::RemoveError', error, error.errInfo);
	}

	setModifiedEJSONString(text: string | null) {
		this.modifiedEJSONString = text;
	}

	_bubbleUp<Name extends keyof ElementEventArguments>(event: Name, ...args: ElementEventArguments[Name]) {
		this.emit(event, ...(args as DocumentEventArguments[Name]));
	}

	#arrange(elements: readonly Element[]) {
		this.elements.arrange(elements);
		this.emitVisibleElementsChanged();
	}

	#changeValues(change: (value: unknown, key: string) => unknown) {
		for (const element of this.elements) {
			const value = element.generateObject();
			const changed = change(value, String(element.currentKey));
			if (changed !== value) element.edit(changed);
		}
	}

	/** Those that may differ from the server's. */
	#touchedElements(): Element[] {
		return [...(this.cloned ? this.elements : this.elements.existing)];
	}

	#tellAdded<Added extends Element | undefined>(element: Added): Added {
		element?._bubbleUp('Element::Added', element, this);
		this.emitVisibleElementsChanged();
		return element;
	}
}

/** Whether the element has the value already: it must not count as a change, which would be written. */
function holds(element: Element, value: unknown): boolean {
	const toText = (value: unknown) => EJSON.stringify({ value }, { relaxed: false });
	return element.isCurrentTypeValid() && toText(element.generateObject()) === toText(value);
}

function readWritten(text: string): unknown {
	checkJSON(text);
	return EJSON.parse(text, { relaxed: false });
}

function fromValue(value: unknown): Document {
	if (!isPlainRecord(value)) throw new Error('The text has to describe a document, such as { "name": "value" }');
	return new Document(value);
}
