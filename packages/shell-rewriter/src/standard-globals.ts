/** What the shell's own code uses of the global object that it shares with scripts. They must not replace it. */
export const standardGlobals: ReadonlySet<string> = new Set([
	...['AbortController', 'AbortSignal', 'Array', 'ArrayBuffer', 'BigInt', 'Boolean', 'DataView', 'Date', 'Error'],
	...['Float32Array', 'Float64Array', 'Function', 'Int32Array', 'Int8Array', 'JSON', 'Map', 'Math', 'Number', 'Object'],
	...['Promise', 'Proxy', 'RangeError', 'Reflect', 'RegExp', 'Set', 'String', 'Symbol', 'SyntaxError', 'TextDecoder'],
	...['TextEncoder', 'TypeError', 'Uint8Array', 'WeakMap', 'WeakSet', 'clearTimeout', 'globalThis', 'queueMicrotask'],
	...['setImmediate', 'setTimeout', 'structuredClone'],
]);
