export const AsyncRewriterErrors = {
	SyntheticPromiseInAlwaysSyncContext: 'ASYNC-10012',
	SyntheticAsyncIterableInAlwaysSyncContext: 'ASYNC-10013',
} as const;

/** The methods of lists that call a function for their items. */
export const listMethods = [
	...['every', 'filter', 'find', 'findIndex', 'findLast', 'findLastIndex', 'flatMap', 'forEach', 'map', 'some'],
	...['reduce', 'reduceRight', 'sort', 'toSorted'],
];

/** Begins every function body, so that the user's text of the function survives: servers and users get to see that. */
export const sourceMarker = (source: string) => `<async_rewriter>${encodeURIComponent(source)}</>`;

/**
 * Lets the methods of lists wait for functions that ask the database: `[1, 2].filter(n => db.crew.findOne({ n }))`. As long
 * as no function does, the list's own method does the work; from there on the functions run one after the other.
 */
const waitingLists = `
(() => {
	'use strict';
	const syntheticPromise = Symbol.for('@@veltosh.syntheticPromise');
	const isSynthetic = value => typeof value === 'object' && value !== null && value[syntheticPromise];
	/** What ends a search. */
	const ends = {
		every: result => !result,
		...{ find: Boolean, findIndex: Boolean, findLast: Boolean, findLastIndex: Boolean, some: Boolean },
	};

	function iterate(list, name, callback, rest) {
		const isReduction = name.startsWith('reduce');
		const results = [];
		const pause = {};
		let index;
		const keep = (result, place) => {
			results[place] = result;
			if (!isSynthetic(result)) return result;
			index = place;
			throw pause;
		};
		const call = isReduction
			? (before, item, place) => keep(callback(before, item, place, list), place)
			: function (item, place) {
					return keep(callback.call(this, item, place, list), place);
				};
		try {
			return list[name](call, ...rest);
		} catch (error) {
			if (error !== pause) throw error;
		}
		const step = /Last|Right/.test(name) ? -1 : 1;
		const goOn = async () => {
			let result = await results[index];
			results[index] = result;
			for (index += step; index >= 0 && index < list.length && !ends[name]?.(result); index += step) {
				if (!(index in list)) continue;
				const args = [list[index], index, list];
				result = isReduction ? callback(result, ...args) : callback.apply(rest[0], args);
				if (isSynthetic(result)) result = await result;
				results[index] = result;
			}
			return isReduction ? result : list[name]((_, index) => results[index]);
		};
		return Object.defineProperty(goOn(), syntheticPromise, { value: true });
	}

	/** Nobody can sort by answers that aren't there yet. */
	function sort(list, name, compare) {
		return list[name]((one, other) => {
			const result = compare(one, other);
			if (!isSynthetic(result)) return result;
			result.catch(() => {});
			throw new VeltoshAsyncWriterError(
				'Result of expression "' + compare + '" cannot be used in this context',
				'SyntheticPromiseInAlwaysSyncContext'
			);
		});
	}

	class WaitingList {
		constructor(list) {
			this.list = list;
		}
	}
	for (const name of ${JSON.stringify(listMethods)}) {
		const own = Array.prototype[name];
		WaitingList.prototype[name] = function (callback, ...rest) {
			const { list } = this;
			if (typeof callback !== 'function' || list[name] !== own) return list[name](...arguments);
			return /sort/i.test(name) ? sort(list, name, callback) : iterate(list, name, callback, rest);
		};
	}
	globalThis[Symbol.for('@@veltosh.waitingList')] = list => new WaitingList(list);
})()`;

/**
 * Defines the error of rewritten code, and lets functions show the text that the user wrote. It may run several times in
 * one place.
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
${waitingLists}`;
