import { standardGlobals } from './standard-globals';

export const AsyncRewriterErrors = {
	SyntheticPromiseInAlwaysSyncContext: 'ASYNC-10012',
	SyntheticAsyncIterableInAlwaysSyncContext: 'ASYNC-10013',
} as const;

/** Begins every function body, so that the user's text of the function survives: servers and users get to see that. */
export const sourceMarker = (source: string) => `<async_rewriter>${encodeURIComponent(source)}</>`;

/** The methods of lists that call a function for one item after the other. */
const listMethods = [
	...['every', 'filter', 'find', 'findIndex', 'findLast', 'findLastIndex', 'flatMap', 'forEach', 'map', 'some'],
	...['reduce', 'reduceRight'],
];

/**
 * The language's methods that call functions, each with the place of the function among its arguments. `call` and `apply`
 * may run such a method, too: `[].forEach.call(list, callback)`.
 */
export const callingMethods: ReadonlyMap<string, number> = new Map([
	...[...listMethods, 'sort', 'toSorted'].map((name): [string, number] => [name, 0]),
	...['apply', 'call', 'from', 'groupBy', 'parse', 'replace', 'replaceAll', 'stringify'].map(
		(name): [string, number] => [name, 1],
	),
]);

/**
 * What rewritten code calls.
 *
 * Answers of the database come as promises with a mark, "synthetic" ones; nothing else is waited for. Only promises are
 * asked for it: other objects may be proxies, which would run the user's code.
 */
const support = `
	const syntheticPromise = Symbol.for('@@veltosh.syntheticPromise');
	const syntheticIterable = Symbol.for('@@veltosh.syntheticAsyncIterable');
	const uncatchable = Symbol.for('@@veltosh.uncatchable');
	const types = globalThis.process?.getBuiltinModule?.('node:util').types;
	const { isPromise, isProxy } = types ?? { isPromise: () => true, isProxy: () => false };

	const isSynthetic = value =>
		typeof value === 'object' && value !== null && isPromise(value) && value[syntheticPromise];
	const isCursor = value =>
		typeof value === 'object' && value !== null && !isProxy(value) && value[syntheticIterable];
	const mark = promise => Object.defineProperty(promise, syntheticPromise, { value: true });

	/** What a function gives that goes on asynchronously. A constructor gives its instance. */
	const later = (promise, instance) =>
		mark(instance ? promise.then(value => (Object(value) === value ? value : instance)) : promise);

	function refuse(value, excerpt, isIterated) {
		if (isSynthetic(value)) {
			value.catch(() => {});
			throw new VeltoshAsyncWriterError(
				'Result of expression "' + excerpt + '" cannot be used in this context',
				'SyntheticPromiseInAlwaysSyncContext'
			);
		}
		if (isIterated && isCursor(value))
			throw new VeltoshAsyncWriterError(
				'Result of expression "' + excerpt + '" cannot be iterated in this context',
				'SyntheticAsyncIterableInAlwaysSyncContext'
			);
		return value;
	}
	/** The language calls the function, and wouldn't wait for its answer. */
	const refusing = callback =>
		function (...args) {
			return refuse(callback.apply(this, args), callback);
		};

	/** An iterator of the user's whose steps come later would go on for ever. */
	function items(value) {
		if (typeof value !== 'object' || value === null || Array.isArray(value)) return value;
		const begin = value[Symbol.iterator];
		if (typeof begin !== 'function') return value;
		return {
			[Symbol.iterator]() {
				const iterator = begin.call(value);
				const { next } = iterator;
				const checked = { next: (...args) => refuse(next.apply(iterator, args), next) };
				for (const name of ['return', 'throw'])
					if (iterator[name]) checked[name] = result => iterator[name](result);
				return checked;
			},
		};
	}

	/** The engine quotes code in its messages. This puts the user's own in its place. */
	function readable(error) {
		if (Object.prototype.toString.call(error) === '[object Error]' && String(error.message).includes('\\ufeff'))
			error.message = error.message.replace(
				/\\(\\s*"\\ufeff(.+?)\\ufeff"\\s*,(?:[^(]|\\([^)]*\\))*\\)/gs,
				(quoted, excerpt) => excerpt
			);
		return error;
	}
	function caught(error) {
		if (error && error[uncatchable]) throw error;
		return readable(error);
	}

	const interruptions = () => globalThis[Symbol.for('@@veltosh.interruptions')];
	function goOn(value, start) {
		if (interruptions() === start) return value;
		throw Object.assign(new Error('execution was interrupted'), { [uncatchable]: true });
	}

	function replaceGlobal(name, value) {
		if (value === globalThis[name]) return value;
		throw new TypeError('"' + name + '" can\\'t be replaced: the shell needs it itself');
	}

	function loop(value) {
		if (!isCursor(value)) return { items: items(value), waits: false };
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
`;

/**
 * Lets the language's methods wait for functions that ask the database: `[1, 2].filter(n => db.crew.findOne({ n }))`. They
 * run one after the other, and synchronously as long as none has to be waited for.
 */
const waitingMethods = `
	/** By the language's own method. Each is called like that. */
	const waiting = new Map();
	function define(owner, names, create) {
		for (const name of names) {
			const own = owner[name];
			if (own) waiting.set(own, create(own, name));
		}
	}

	/** What ends a search. */
	const ends = {
		every: result => !result,
		...{ find: Boolean, findIndex: Boolean, findLast: Boolean, findLastIndex: Boolean, some: Boolean },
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
				result = isReduction
					? callback(result, item, index, list)
					: callback.call(rest[0], item, index, list);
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
	define(Array.prototype, ${JSON.stringify(listMethods)}, (own, name) => function (callback, ...rest) {
		return typeof callback === 'function'
			? iterate(own, name, Object(this), callback, rest)
			: own.apply(this, arguments);
	});

	/** Calls a function for one item after the other, and gives what is made of the results. */
	function inOrder(iterable, callback, finish) {
		const iterator = iterable[Symbol.iterator]();
		const results = [];
		const advance = () => {
			for (let step = iterator.next(); !step.done; step = iterator.next()) {
				const result = callback(step.value, results.length);
				if (isSynthetic(result)) return result;
				results.push(result);
			}
		};
		let answer = advance();
		if (!answer) return finish(results);
		const goOn = async () => {
			for (; answer; answer = advance()) results.push(await answer);
			return finish(results);
		};
		return mark(goOn());
	}
	for (const { prototype } of [Map, Set])
		define(prototype, ['forEach'], own => function (callback, thisArg) {
			if (typeof callback !== 'function') return own.apply(this, arguments);
			const call = ([key, value]) => callback.call(thisArg, value, key, this);
			return inOrder(prototype.entries.call(this), call, () => {});
		});
	define(Array, ['from'], own => function (source, callback, thisArg) {
		if (typeof callback !== 'function' || source === null || source === undefined) return own.apply(this, arguments);
		const iterable = source[Symbol.iterator] ? items(source) : own(source);
		return inOrder(iterable, (item, index) => callback.call(thisArg, item, index), results => own.call(this, results));
	});
	define(String.prototype, ['replace', 'replaceAll'], own => function (pattern, callback) {
		if (typeof callback !== 'function') return own.apply(this, arguments);
		const text = String(this);
		const matches = [];
		own.call(text, pattern, (...match) => {
			matches.push(match);
			return '';
		});
		return inOrder(matches, match => callback(...match), results => {
			let end = 0;
			const parts = matches.map((match, index) => {
				const start = match.findLast(part => typeof part === 'number');
				const before = text.slice(end, start);
				end = start + match[0].length;
				return before + results[index];
			});
			return parts.join('') + text.slice(end);
		});
	});

	/** Nobody can sort by answers that aren't there yet. */
	define(Array.prototype, ['sort', 'toSorted'], own => function (compare) {
		return typeof compare === 'function' ? own.call(this, refusing(compare)) : own.apply(this, arguments);
	});
	const refuseSecond = own => function (value, callback, ...rest) {
		return typeof callback === 'function'
			? own.call(this, value, refusing(callback), ...rest)
			: own.apply(this, arguments);
	};
	define(JSON, ['parse', 'stringify'], refuseSecond);
	define(Object, ['groupBy'], refuseSecond);
	define(Map, ['groupBy'], refuseSecond);

	class Receiver {
		constructor(value) {
			this.value = value;
		}
	}
	for (const name of ${JSON.stringify([...callingMethods.keys()])})
		Receiver.prototype[name] = function () {
			const method = this.value[name];
			return (waiting.get(method) ?? method).apply(this.value, arguments);
		};
	/** What a method is called on, so that it waits if it is one of these. */
	function receiver(value, name) {
		if (name === 'call' || name === 'apply') return waiting.get(value) ?? value;
		const isKnown =
			typeof value === 'string' ||
			typeof value === 'function' ||
			Array.isArray(value) ||
			value === JSON ||
			value instanceof Map ||
			value instanceof Set;
		return isKnown && waiting.has(value[name]) ? new Receiver(value) : value;
	}
`;

/**
 * Defines what rewritten code needs, and the error that it throws; lets functions show the text that the user wrote, and
 * keeps what the shell itself needs. It may run several times in one place.
 */
export const runtimeSupportCode = `
var VeltoshAsyncWriterError = class VeltoshAsyncWriterError extends Error {
	constructor(message, codeIdentifier) {
		const code = (${JSON.stringify(AsyncRewriterErrors)})[codeIdentifier];
		super('[' + code + '] ' + message);
		this.code = code;
	}
	get name() {
		return 'VeltoshAsyncWriterError';
	}
};
(() => {
	const print = Function.prototype.toString;
	const marker = /"<async_rewriter>(.*?)<\\/>"/;
	const isClass = /^class\\b(?!\\s*\\()/;
	const { toString } = {
		toString() {
			const text = print.call(this);
			const source = isClass.test(text) ? null : marker.exec(text);
			return source ? decodeURIComponent(source[1]) : text;
		},
	};
	if (!print.call(print).includes('async_rewriter'))
		Object.defineProperty(Function.prototype, 'toString', { value: toString, writable: true, configurable: true });
})();
globalThis[Symbol.for('@@veltosh.support')] = (() => {
	'use strict';
	${support}
	${waitingMethods}
	return {
		...{ isSynthetic, later, refuse, readable, caught, uncatchable, interruptions, goOn, replaceGlobal },
		...{ loop, items, receiver },
	};
})();
for (const name of ${JSON.stringify([...standardGlobals])})
	if (name in globalThis)
		Object.defineProperty(globalThis, name, { value: globalThis[name], writable: false, configurable: false });
`;
