const marker = Symbol('GannetServiceLocatorFunction');

/** A function that finds a service in the scope in which it is called. */
export type ServiceLocator<Service = unknown, Args extends unknown[] = []> = ((...args: Args) => Service) & {
	readonly [marker]: true;
};

let locating = false;

/** Runs the one stretch of code in which locators may be called. */
export function whileLocating<T>(run: () => T): T {
	const enclosing = locating;
	locating = true;
	try {
		return run();
	} finally {
		locating = enclosing;
	}
}

/** Makes a locator of a function that reads its scope; like a hook, it must run at every rendering. */
export function createServiceLocator<Service, Args extends unknown[]>(
	locate: (...args: Args) => Service,
	name = locate.name,
): ServiceLocator<Service, Args> {
	const locator = function (this: unknown, ...args: Args) {
		if (!locating) {
			throw new Error(
				`Using service locator function "${name}" outside of the service location lifecycle. Make sure that service locator function is passed as a second argument to the registerGannetPlugin method and is not used directly in a React render method.`,
			);
		}
		return locate.apply(this, args);
	};
	return Object.assign(locator, { [marker]: true } as const);
}

export const isServiceLocator = (value: object): boolean => Object.hasOwn(value, marker);
