import type { Connection } from './connection';

/** A service is an interface of asynchronous methods. */
export type Service<T> = { [Method in keyof T]: (...args: never[]) => Promise<unknown> };

/** The names of an object's methods, its class's included. */
function methodNames(service: object) {
	const names = new Set<string>();
	for (let holder = service; holder && holder !== Object.prototype; holder = Object.getPrototypeOf(holder))
		for (const [name, { value }] of Object.entries(Object.getOwnPropertyDescriptors(holder)))
			if (typeof value === 'function' && name !== 'constructor') names.add(name);
	return names;
}

/** Lets the other end call the methods of a service under a name. */
export function serve<T extends Service<T>>(connection: Connection, name: string, service: T) {
	const methods: Record<string, (...args: never[]) => unknown> = service;
	for (const method of methodNames(service))
		connection.handle(`${name}.${method}`, args => methods[method]?.(...(args as never[])));
}

/** The service that the other end serves under a name. */
export function remote<T extends Service<T>>(connection: Connection, name: string): T {
	const methods = new Map<string | symbol, unknown>();
	return new Proxy({} as T, {
		get(_, method) {
			// With these methods it would pass for a promise, or be asked for its JSON.
			if (typeof method === 'symbol' || method === 'then' || method === 'toJSON') return undefined;
			if (!methods.has(method))
				methods.set(method, (...args: unknown[]) => connection.invoke(`${name}.${method}`, args));
			return methods.get(method);
		},
	});
}
