import { type DataService, operationTraits } from '@gannet/data-service-types';

/** Says why nothing may go to the server from here; undefined while everything may. */
export type FindObstacle = () => string | undefined;

/** The same data service, but it fails while there is an obstacle, and says that it isn't connected. */
export function guardDataService(dataService: DataService, findObstacle: FindObstacle): DataService {
	return new Proxy(dataService, {
		get(target, name) {
			if (name === 'isConnected') return () => !findObstacle() && target.isConnected();
			const member = Reflect.get(target, name, target);
			if (typeof member !== 'function') return member;
			if (!Object.hasOwn(operationTraits, name)) return member.bind(target);
			return async (...args: unknown[]) => {
				const obstacle = findObstacle();
				if (obstacle) throw new Error(obstacle);
				return member.apply(target, args);
			};
		},
	});
}
