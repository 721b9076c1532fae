import type { DataService } from '@gannet/data-service-types';
import type { TreeNode } from '@gannet/observable-model';

/** "refreshing" instead of "fetching" while there is something older to show. */
export type LoadStatus = 'initial' | 'fetching' | 'refreshing' | 'ready' | 'error';

export interface LoadOptions {
	dataService: DataService;
}

export interface FetchOptions extends LoadOptions {
	/** Loads again what is ready. */
	force?: boolean;
}

/**
 * Loads values into a model. Its value `name` says how the load stands, and the one with "Error" after the name why it
 * failed. What an earlier load brought stays then.
 */
export async function load<Name extends string>(
	model: { readonly [Key in Name]: LoadStatus } & { set(values: object): void },
	name: Name,
	run: () => Promise<unknown>,
): Promise<void> {
	model.set({ [name]: model[name] === 'initial' ? 'fetching' : 'refreshing' });
	let values: unknown;
	try {
		values = await run();
	} catch (error) {
		model.set({ [name]: 'error', [`${name}Error`]: (error as Error).message });
		throw error;
	}
	model.set({ ...(values as object | undefined), [name]: 'ready', [`${name}Error`]: null });
}

/** So many at once that connections are left for what the user does meanwhile. */
const fetchesAtOnce = 50;

/** Fetches the details of many models, until the signal says that nobody wants them. Gives the failures. */
export async function fetchEach<Model>(
	models: Iterable<Model>,
	fetch: (model: Model) => Promise<void>,
	signal?: AbortSignal,
): Promise<unknown[]> {
	const failures: unknown[] = [];
	const waiting = [...models].values();
	const work = async () => {
		for (const model of waiting) {
			if (signal?.aborted) return;
			await fetch(model).catch(error => failures.push(error));
		}
	};
	await Promise.all(Array.from({ length: fetchesAtOnce }, work));
	return failures;
}

/** The server has answered, so it can still be asked for everything else: many users may see only a part. */
export const isRefusal = (error: unknown): boolean => (error as Error).name === 'VeltoServerError';

export function requireAncestor<Ancestor extends TreeNode>(node: TreeNode, modelType: Ancestor['modelType']): Ancestor {
	const ancestor = node.findAncestor<Ancestor>(modelType);
	if (!ancestor) throw new Error(`Trying to fetch ${node.modelType} that doesn't have the ${modelType} parent model`);
	return ancestor;
}
