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
	...['apply', 'assign', 'call', 'from', 'groupBy', 'parse', 'replace', 'replaceAll', 'stringify'].map(
		(name): [string, number] => [name, 1],
	),
]);

/**
 * Lets the language's methods wait for functions that ask the database: `[1, 2].filter(n => db.crew.findOne({ n }))`. They
 * run one after the other, and synchronously as long as none has to be waited for.
 */
export const waitingMethods = `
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
		define(prototype, ['forEach'], own => function (callback, thisArg) {
			if (typeof callback !== 'function') return own.apply(this, arguments);
			const call = ([key, value]) => callback.call(thisArg, value, key, this);
			return inOrder(prototype.entries.call(this), call, () => {});
		});
	define(Array, ['from'], own => function (source, callback, thisArg) {
		if (typeof callback !== 'function' || source === null || source === undefined) return own.apply(this, arguments);
		const iterable = source[Symbol.iterator] ? source : own(source);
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
		}, String);
	});

	define(Object, ['assign'], own => function (target, ...sources) {
		return copied(own.apply(this, arguments), ...sources);
	});

	const refuseFirst = own => function (callback, ...rest) {
		return typeof callback === 'function'
			? own.call(this, refusing(callback), ...rest)
			: own.apply(this, arguments);
	};
	function defineListMethods(prototype) {
		define(prototype, ${JSON.stringify(listMethods)}, (own, name) => function (callback, ...rest) {
			return typeof callback === 'function'
				? iterate(own, name, Object(this), callback, rest)
				: own.apply(this, arguments);
		});
		// Nobody can sort by answers that aren't there yet.
		define(prototype, ['sort', 'toSorted'], refuseFirst);
	}
	defineListMethods(Array.prototype);
	/** Lists of numbers have no room for what comes later. */
	define(Object.getPrototypeOf(Uint8Array.prototype), ${JSON.stringify([...listMethods, 'sort'])}, refuseFirst);
	/** Newer engines have these. They call some functions much later. */
	const { Iterator = class {} } = globalThis;
	define(Iterator.prototype, ${JSON.stringify(listMethods)}, refuseFirst);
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
`;
