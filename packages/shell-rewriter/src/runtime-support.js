/**
 * What rewritten scripts call. It runs in their own global scope, and may run several times there: the build puts this text
 * into the program, within a function that gets the `settings`.
 *
 * Answers of the database come as promises with a mark, "synthetic" ones; nothing else is waited for. Only promises are
 * asked for it: other objects may be proxies, which would run the user's code.
 */
const { errorCodes, listMethods, callingMethods, standardGlobals } = settings;

class VeltoshAsyncWriterError extends Error {
	constructor(message, codeIdentifier) {
		const code = errorCodes[codeIdentifier];
		super(`[${code}] ${message}`);
		this.code = code;
	}
	get name() {
		return 'VeltoshAsyncWriterError';
	}
}
globalThis.VeltoshAsyncWriterError = VeltoshAsyncWriterError;

/** Functions show the text that the user wrote. */
const print = Function.prototype.toString;
const isClass = /^class\b(?!\s*\()/;
const printers = {
	toString() {
		const text = print.call(this);
		const source = isClass.test(text) ? null : /"<async_rewriter>(.*?)<\/>"/.exec(text);
		return source ? decodeURIComponent(source[1]) : text;
	},
};
if (!print.call(print).includes('async_rewriter'))
	Object.defineProperty(Function.prototype, 'toString', {
		value: printers.toString,
		writable: true,
		configurable: true,
	});

const syntheticPromise = Symbol.for('@@veltosh.syntheticPromise');
const syntheticIterable = Symbol.for('@@veltosh.syntheticAsyncIterable');
const uncatchable = Symbol.for('@@veltosh.uncatchable');
const types = globalThis.process?.getBuiltinModule?.('node:util').types;
const { isPromise, isProxy } = types ?? { isPromise: () => true, isProxy: () => false };

const isSynthetic = value => typeof value === 'object' && value !== null && isPromise(value) && value[syntheticPromise];
const isCursor = value => typeof value === 'object' && value !== null && !isProxy(value) && value[syntheticIterable];
const mark = promise => Object.defineProperty(promise, syntheticPromise, { value: true });

/** What a function gives that goes on asynchronously. A constructor gives its instance. */
const later = (promise, instance) =>
	mark(instance ? promise.then(value => (Object(value) === value ? value : instance)) : promise);

function refuse(value, excerpt, advice = '', isIterated = false) {
	if (isSynthetic(value)) {
		value.catch(() => {});
		throw new VeltoshAsyncWriterError(
			`Result of expression "${excerpt}" cannot be used in this context${advice}`,
			'SyntheticPromiseInAlwaysSyncContext',
		);
	}
	if (isIterated && isCursor(value))
		throw new VeltoshAsyncWriterError(
			`Result of expression "${excerpt}" cannot be iterated in this context${advice}`,
			'SyntheticAsyncIterableInAlwaysSyncContext',
		);
	return value;
}
/** The language calls the function, and wouldn't wait for its answer. */
const refusing = callback =>
	function (...args) {
		return refuse(callback.apply(this, args), callback);
	};

/**
 * What the language asks of values, without waiting for them. An iterator would go on for ever if its steps came later, and
 * a text would hold "[object Promise]".
 */
Object.defineProperties(Promise.prototype, {
	done: {
		get() {
			refuse(this, 'next()');
		},
		set(value) {
			Object.defineProperty(this, 'done', { value, writable: true, enumerable: true, configurable: true });
		},
		configurable: true,
	},
	toString: {
		value() {
			return Object.prototype.toString.call(refuse(this, 'toString()'));
		},
		writable: true,
		configurable: true,
	},
	toJSON: {
		value() {
			return refuse(this, 'toJSON()');
		},
		writable: true,
		configurable: true,
	},
});

/** The engine quotes code in its messages. This puts the user's own in its place. Methods behind `?.` run by `call`. */
function readable(error) {
	if (Object.prototype.toString.call(error) === '[object Error]' && String(error.message).includes('\ufeff'))
		error.message = error.message.replace(
			/\(\s*"\ufeff(.+?)\ufeff"\s*,(?:[^(]|\([^)]*\))*\)(?:\.call(?= is not a function))?/gs,
			(_quoted, excerpt) => excerpt,
		);
	return error;
}
function caught(error) {
	if (error?.[uncatchable]) throw error;
	return readable(error);
}

/** Documents know more than their fields say. Whoever runs the scripts may hand that on to copies. */
function copied(copy, ...sources) {
	globalThis[Symbol.for('@@veltosh.copied')]?.(copy, sources);
	return copy;
}

const interruptions = () => globalThis[Symbol.for('@@veltosh.interruptions')];
function goOn(value, start) {
	if (interruptions() === start) return value;
	throw Object.assign(new Error('execution was interrupted'), { [uncatchable]: true });
}

function replaceGlobal(name, value) {
	if (value === globalThis[name]) return value;
	throw new TypeError(`"${name}" can't be replaced: the shell needs it itself`);
}

function isJSON(text) {
	try {
		JSON.parse(text);
		return true;
	} catch {
		return false;
	}
}

/**
 * What `eval` gets, so that it waits for the database, too. Mere data has nothing to wait for, and may be large. Outside of
 * functions the text goes without its declarations: what it assigns to becomes global, and lasts.
 */
function rewritten(isGlobal, text) {
	if (typeof text !== 'string' || isJSON(text.replace(/^\s*\(|\)[\s;]*$/g, ''))) return text;
	const code = globalThis[Symbol.for('@@veltosh.rewrite')](text);
	return isGlobal ? code.replace(/^var [^;]+;/, '') : code;
}

/** What scripts get for `eval` where they don't call it by its name: it knows the global scope only. */
function evaluate(text) {
	// biome-ignore lint/security/noGlobalEval: a script's
	// biome-ignore lint/complexity/noCommaOperator: otherwise the text would see what stands here
	return (0, eval)(rewritten(false, text));
}

/** The language's constructor first makes sure that the texts are those of one function. */
function createFunction(...texts) {
	Function(...texts);
	const body = texts.pop() ?? '';
	return evaluate(`(function anonymous(${texts}\n) {\n${body}\n})`);
}

function loop(value) {
	if (!isCursor(value)) return { items: value, waits: false };
	const iterator = value[Symbol.asyncIterator]();
	let isOpen = false;
	const next = async () => {
		isOpen = false;
		const result = await iterator.next();
		isOpen = !result.done;
		return result;
	};
	return {
		waits: true,
		items: { [Symbol.iterator]: () => ({ next: () => ({ done: false, value: next() }) }) },
		async close() {
			try {
				if (isOpen && iterator.return) await iterator.return();
			} catch {}
		},
	};
}

/** The methods that wait, by the language's own ones. */
const waiting = new Map();
function define(owner, names, run) {
	for (const name of names) {
		const own = owner[name];
		if (!own) continue;
		waiting.set(own, function (...args) {
			return run(own, this, args, name);
		});
	}
}

/** What ends a search. */
const ends = {
	every: result => !result,
	find: Boolean,
	findIndex: Boolean,
	findLast: Boolean,
	findLastIndex: Boolean,
	some: Boolean,
};

/** The list's own method does the work until a function has to be waited for, and makes the result in the end. */
function iterate(own, name, list, callback, rest) {
	const { length } = list;
	const isReduction = name.startsWith('reduce');
	/** The list may change meanwhile: the result is made of the items as they were visited. */
	const visited = [];
	const results = [];
	const pause = {};
	let index;
	const keep = (result, item, place) => {
		visited[place] = item;
		results[place] = result;
		if (!isSynthetic(result)) return result;
		index = place;
		throw pause;
	};
	const call = isReduction
		? (before, item, place) => keep(callback(before, item, place, list), item, place)
		: function (item, place) {
				return keep(callback.call(this, item, place, list), item, place);
			};
	try {
		return own.call(list, call, ...rest);
	} catch (error) {
		if (error !== pause) throw error;
	}
	const step = /Last|Right/.test(name) ? -1 : 1;
	const goOn = async () => {
		let result = await results[index];
		results[index] = result;
		for (index += step; index >= 0 && index < length && !ends[name]?.(result); index += step) {
			if (!(index in list) && !name.startsWith('find')) continue;
			const item = list[index];
			result = isReduction ? callback(result, item, index, list) : callback.call(rest[0], item, index, list);
			if (isSynthetic(result)) result = await result;
			visited[index] = item;
			results[index] = result;
		}
		if (isReduction) return result;
		visited.length = length;
		Object.setPrototypeOf(visited, Object.getPrototypeOf(list));
		return own.call(visited, (_, place) => results[place]);
	};
	return mark(goOn());
}

/** Calls a function for one item after the other, and gives what is made of the results, each of which is read at once. */
function inOrder(iterable, callback, finish, read = result => result) {
	const iterator = iterable[Symbol.iterator]();
	const results = [];
	const advance = () => {
		for (let step = iterator.next(); !step.done; step = iterator.next()) {
			const result = callback(step.value, results.length);
			if (isSynthetic(result)) return result;
			results.push(read(result));
		}
	};
	let answer = advance();
	if (!answer) return finish(results);
	const goOn = async () => {
		for (; answer; answer = advance()) results.push(read(await answer));
		return finish(results);
	};
	return mark(goOn());
}
for (const { prototype } of [Map, Set])
	define(prototype, ['forEach'], (own, collection, args) => {
		const [callback, thisArg] = args;
		if (typeof callback !== 'function') return own.apply(collection, args);
		const call = ([key, value]) => callback.call(thisArg, value, key, collection);
		return inOrder(prototype.entries.call(collection), call, () => {});
	});
define(Array, ['from'], (own, type, args) => {
	const [source, callback, thisArg] = args;
	if (typeof callback !== 'function' || source === null || source === undefined) return own.apply(type, args);
	const iterable = source[Symbol.iterator] ? source : own(source);
	const call = (item, index) => callback.call(thisArg, item, index);
	return inOrder(iterable, call, results => own.call(type, results));
});
define(String.prototype, ['replace', 'replaceAll'], (own, value, args) => {
	const [pattern, callback] = args;
	if (typeof callback !== 'function') return own.apply(value, args);
	const text = String(value);
	const matches = [];
	own.call(text, pattern, (...match) => {
		matches.push(match);
		return '';
	});
	function join(results) {
		let end = 0;
		const parts = matches.map((match, index) => {
			const start = match.findLast(part => typeof part === 'number');
			const before = text.slice(end, start);
			end = start + match[0].length;
			return before + results[index];
		});
		return parts.join('') + text.slice(end);
	}
	return inOrder(matches, match => callback(...match), join, String);
});

define(Object, ['assign'], (own, object, args) => copied(own.apply(object, args), ...args.slice(1)));

const refuseIn = value => (typeof value === 'function' ? refusing(value) : value);
const refuseFirst = (own, value, [callback, ...rest]) => own.call(value, refuseIn(callback), ...rest);
const refuseSecond = (own, value, [first, callback, ...rest]) => own.call(value, first, refuseIn(callback), ...rest);

function defineListMethods(prototype) {
	define(prototype, listMethods, (own, list, args, name) => {
		const [callback, ...rest] = args;
		return typeof callback === 'function' ? iterate(own, name, Object(list), callback, rest) : own.apply(list, args);
	});
	// Nobody can sort by answers that aren't there yet.
	define(prototype, ['sort', 'toSorted'], refuseFirst);
}
defineListMethods(Array.prototype);
/** Lists of numbers have no room for what comes later. */
define(Object.getPrototypeOf(Uint8Array.prototype), [...listMethods, 'sort'], refuseFirst);
/** Newer engines have these. They call some functions much later. */
const { Iterator = class {} } = globalThis;
define(Iterator.prototype, listMethods, refuseFirst);
define(JSON, ['parse', 'stringify'], refuseSecond);
define(Object, ['groupBy'], refuseSecond);
define(Map, ['groupBy'], refuseSecond);

class Receiver {
	constructor(value) {
		this.value = value;
	}
}
for (const name of callingMethods)
	Receiver.prototype[name] = function (...args) {
		const method = this.value[name];
		return (waiting.get(method) ?? method).apply(this.value, args);
	};
/** What a method is called on, so that it waits if it is one of these. */
function receiver(value, name) {
	if (name === 'call' || name === 'apply') return waiting.get(value) ?? value;
	if (Array.isArray(value)) {
		// In a frame, the lists that scripts get have the methods of the page around it.
		const prototype = Object.getPrototypeOf(value);
		const isForeign = prototype !== Array.prototype && Array.isArray(prototype);
		if (isForeign && !waiting.has(prototype.map)) defineListMethods(prototype);
	}
	const isKnown =
		typeof value === 'string' ||
		typeof value === 'function' ||
		Array.isArray(value) ||
		value === JSON ||
		value instanceof Map ||
		value instanceof Set ||
		ArrayBuffer.isView(value) ||
		value instanceof Iterator;
	return isKnown && waiting.has(value[name]) ? new Receiver(value) : value;
}

globalThis[Symbol.for('@@veltosh.support')] = {
	isSynthetic,
	later,
	refuse,
	readable,
	caught,
	uncatchable,
	interruptions,
	goOn,
	replaceGlobal,
	rewritten,
	evaluate,
	createFunction,
	loop,
	receiver,
	copied,
};

/** The shell itself needs them. */
for (const name of standardGlobals)
	if (name in globalThis)
		Object.defineProperty(globalThis, name, { value: globalThis[name], writable: false, configurable: false });
