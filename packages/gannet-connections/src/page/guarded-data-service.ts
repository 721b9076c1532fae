import { type DataService, operationTraits } from '@gannet/data-service-types';

/** The same data service, but whatever goes to the server fails first when the check does. */
export function guardDataService(dataService: DataService, check: () => void): DataService {
	return new Proxy(dataService, {
		get(target, name) {
			const member = Reflect.get(target, name, target);
			if (typeof member !== 'function') return member;
			if (!Object.hasOwn(operationTraits, name)) return member.bind(target);
			return async (...args: unknown[]) => {
				check();
				return member.apply(target, args);
			};
		},
	});
}
