import { VeltoshInternalError } from '@gannet/shell-errors';
import { makeHelp } from './help';
import {
	addHiddenDataProperty,
	getShellApiType,
	isObject,
	namespaceInfo,
	resultSource,
	shellApiType,
	syntheticAsyncIterable,
	syntheticPromise,
} from './markers';
import {
	ALL_API_VERSIONS,
	ALL_PLATFORMS,
	ALL_SERVER_VERSIONS,
	ALL_TOPOLOGIES,
	type ClassSignature,
	type MethodSignature,
} from './metadata';
import { ShellApiClass } from './shell-classes';
import type { ShellState } from './shell-state';

/** What a method's signature has that isn't usual. */
type MethodDescription = Partial<Omit<MethodSignature, 'type' | 'returnType' | 'apiVersions' | 'inherited'>> & {
	/** The name of a class of the shell; "this" for the registered one. */
	returnType?: string;
	/** The first version of the stable API with the method, and perhaps the last; an empty list for none. */
	apiVersions?: [] | [number] | [number, number];
};

type Method = (...args: never[]) => unknown;
/** A method that gives a promise has to say so, and no other may. */
type DescriptionOf<Result> = [Result] extends [never]
	? MethodDescription
	: MethodDescription & (Result extends Promise<unknown> ? { returnsPromise: true } : { returnsPromise?: false });
type PublicMethods<T> = {
	[Name in keyof T as T[Name] extends Method
		? Exclude<Name, symbol | `_${string}` | 'toBSON' | 'toJSON' | 'toString'>
		: never]: T[Name] extends (...args: never[]) => infer Result ? DescriptionOf<Result> : never;
};

interface ClassDescription<T, Base> {
	/** Stands in events, help and signatures: a minified build changes the names of the classes themselves. */
	name: string;
	/** The registered class from which this one inherits. */
	base?: abstract new (
		...args: never[]
	) => Base;
	/** All other methods for scripts, in the order of the help. */
	methods: Omit<PublicMethods<T>, keyof Base> & Partial<PublicMethods<T>> & { toString?: object };
	/** What the help tells of beside the methods. */
	properties?: readonly (keyof T & string)[];
	deprecated?: boolean;
	/** Only a base for others, of which completion needn't know. */
	isAbstract?: boolean;
	/** Documents and cursors that methods give will know the collection they come from. */
	addSourceToResults?: boolean;
}

const scope = globalThis as { '@@@vdb.signatures@@@'?: Record<string, ClassSignature> };
scope['@@@vdb.signatures@@@'] ??= {};
/** All classes of the shell by their names, one list for the whole process. */
export const signatures = scope['@@@vdb.signatures@@@'];
signatures.Document = { type: 'Document', returnsPromise: false, deprecated: false, attributes: {} };

/** The methods that each class declares, by its prototype. */
const declarations = new Map<object, { name: string; methods: Map<string, MethodSignature> }>();

/**
 * Makes a class one of the shell's. Each call of its methods is announced, ends when the user interrupts the shell, and
 * fails with errors made for users; completion and help know the class. What the class inherits from classes that aren't
 * registered themselves counts as its own.
 */
export function registerClass<T extends ShellApiClass, Base = unknown>(
	type: abstract new (...args: never[]) => T,
	description: ClassDescription<T, Base>,
): void {
	const { name, methods, properties = [], deprecated = false, isAbstract, addSourceToResults } = description;
	const prototype = type.prototype as Record<string, Method>;
	const key = `shell-api.classes.${name}.help`;
	const describe = (className: string, member: string) => ({
		name: member,
		description: `shell-api.classes.${className}.help.attributes.${member}.description`,
	});
	const members = properties.map(property => describe(name, property));
	const own = new Map<string, MethodSignature>();

	for (const [method, details] of Object.entries<MethodDescription>(methods)) {
		const signature = makeSignature(details);
		const texts = `${key}.attributes.${method}`;
		const help = makeHelp({
			help: `${texts}.example`,
			docs: `${texts}.link`,
			attr: [{ description: `${texts}.description` }],
		});
		const call = wrapMethod(prototype[method] as Method, method, name, signature, addSourceToResults ?? false);
		for (const [field, value] of Object.entries({ ...signature, help })) addHiddenDataProperty(call, field, value);
		addHiddenDataProperty(prototype, method, call);
		own.set(method, signature);
		members.push(describe(name, method));
	}
	declarations.set(prototype, { name, methods: own });

	const attributes = new Map(own);
	for (let base = Object.getPrototypeOf(prototype); base; base = Object.getPrototypeOf(base)) {
		const { name: baseName = '', methods = [] } = declarations.get(base) ?? {};
		for (const [method, signature] of methods) {
			if (attributes.has(method)) continue;
			attributes.set(method, { ...signature, inherited: true });
			members.push(describe(baseName, method));
		}
	}

	const help = makeHelp({ help: `${key}.description`, docs: `${key}.link`, attr: members });
	addHiddenDataProperty(type, 'help', help);
	addHiddenDataProperty(prototype, 'help', help);
	addHiddenDataProperty(prototype, shellApiType, name);
	if (isAbstract) return;
	const resolved = Array.from(attributes, ([method, signature]) => [
		method,
		signature.returnType === 'this' ? { ...signature, returnType: name } : signature,
	]);
	signatures[name] = { type: name, returnsPromise: false, deprecated, attributes: Object.fromEntries(resolved) };
}

function makeSignature({ apiVersions, ...details }: MethodDescription): MethodSignature {
	const [first = 0, last = apiVersions?.length ? Number.POSITIVE_INFINITY : 0] = apiVersions ?? ALL_API_VERSIONS;
	return {
		type: 'function',
		serverVersions: ALL_SERVER_VERSIONS,
		apiVersions: [first, last],
		topologies: ALL_TOPOLOGIES,
		returnType: { type: 'unknown', attributes: {} },
		returnsPromise: false,
		deprecated: false,
		platforms: ALL_PLATFORMS,
		isDirectShellCommand: false,
		acceptsRawInput: false,
		shellCommandCompleter: undefined,
		newShellCommandCompleter: undefined,
		...details,
	};
}

function wrapMethod(
	method: Method,
	name: string,
	className: string,
	{ returnsPromise, deprecated, returnType }: MethodSignature,
	addsSource: boolean,
): Method {
	const event = { method: name, class: className, deprecated, isAsync: returnsPromise };

	function begin(receiver: ShellApiClass): ShellState {
		if (!getShellApiType(receiver)) {
			throw new VeltoshInternalError('getShellInstanceState can only be called for functions from shell API classes');
		}
		const state = receiver._instanceState;
		state.emitApiCall(event);
		state.interrupted.checkpoint();
		return state;
	}

	function end(state: ShellState, receiver: ShellApiClass, result: unknown) {
		state.interrupted.checkpoint();
		if (addsSource) addSource(result, receiver, typeof returnType === 'string' ? returnType : undefined);
		return result;
	}

	async function callAsync(receiver: ShellApiClass, args: never[]) {
		const state = begin(receiver);
		const interruption = state.interrupted.asPromise();
		state.apiCallDepth++;
		let result: unknown;
		try {
			result = await Promise.race([interruption.promise, method.apply(receiver, args)]);
		} catch (error) {
			throw state.transformError(error) ?? error;
		} finally {
			state.apiCallDepth--;
			interruption.destroy();
		}
		return end(state, receiver, result);
	}

	function call(receiver: ShellApiClass, args: never[]) {
		const state = begin(receiver);
		state.apiCallDepth++;
		let result: unknown;
		try {
			result = method.apply(receiver, args);
		} catch (error) {
			throw state.transformError(error) ?? error;
		} finally {
			state.apiCallDepth--;
		}
		return end(state, receiver, result);
	}

	const wrapped = returnsPromise
		? function (this: ShellApiClass, ...args: never[]) {
				return addHiddenDataProperty(callAsync(this, args), syntheticPromise, true);
			}
		: function (this: ShellApiClass, ...args: never[]) {
				return call(this, args);
			};
	return Object.defineProperty(wrapped, 'name', { value: name });
}

/** Other objects of the shell know themselves where they belong, and some are shared by many results. */
function addSource(result: unknown, receiver: ShellApiClass, returnType: string | undefined): void {
	if (!isObject(result) || typeof result === 'function') return;
	if (result instanceof ShellApiClass && !(syntheticAsyncIterable in result)) return;
	const { [namespaceInfo]: getNamespace } = receiver as { [namespaceInfo]?(): unknown };
	addHiddenDataProperty(result, resultSource, { namespace: getNamespace?.call(receiver) });
	if (returnType && !getShellApiType(result)) addHiddenDataProperty(result, shellApiType, returnType);
}
