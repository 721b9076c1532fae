import type { Connection } from './connection';

/** A service is an interface of asynchronous methods. */
export type Service<T> = { [Method in keyof T]: (...args: never[]) => Promise<unknown> };

/** The name that both ends know a service by. It stands for the interface too, so both speak of the same one. */
export type ServiceName<T> = string & { readonly service: T };

export const serviceName = <T extends Service<T>>(name: string) => name as ServiceName<T>;

/** The names of an object's methods, its class's included */
function methodNames(service: object) {
	const names = new Set<string>();
	for (let holder = service; holder && holder !== Object.prototype; holder = Object.getPrototypeOf(holder))
		for (const [name, { value }] of Object.entries(Object.getOwnPropertyDescriptors(holder)))
			if (typeof value === 'function' && name !== 'constructor') names.add(name);
	return names;
}

/** Lets the other end call the methods of a service. */
export function serve<T extends Service<T>>(connection: Connection, name: ServiceName<T>, service: NoInfer<T>) {
	serveOnDemand(connection, name, async () => service);
}

/** The same for a service that is made when it is first called. */
export function serveOnDemand<T extends Service<T>>(
	connection: Connection,
	name: ServiceName<T>,
	load: () => Promise<NoInfer<T>>,
) {
	const loadMethods = async () => {
		const service = await load();
		return { service, names: methodNames(service) };
	};
	let loaded: ReturnType<typeof loadMethods> | undefined;
	connection.handle(name, async ([method, ...args]) => {
		loaded ??= loadMethods();
		const { service, names } = await loaded;
		if (!names.has(method as string)) throw new Error(`No handler registered for '${name}.${method}'`);
		return service[method as keyof T](...(args as never[]));
	});
}

/** The service that the other end serves under a name. */
export function remote<T extends Service<T>>(connection: Connection, name: ServiceName<T>): T {
	const methods = new Map<string | symbol, unknown>();
	return new Proxy({} as T, {
		get(_, method) {
			// These methods are none of the service: it would pass for a promise, or be asked for its JSON.
			if (typeof method === 'symbol' || method === 'then' || method === 'toJSON') return undefined;
			if (!methods.has(method)) methods.set(method, (...args: unknown[]) => connection.invoke(name, [method, ...args]));
			return methods.get(method);
		},
	});
}
