/*
 * Turns a feature, given as a component and an `activate` function, into a component that shares
 * one activation with its equals in the same scope. Drawing it locates the services, then looks in
 * the scope's registry for an activation under the plugin's key, and runs `activate` only if there
 * is none. The resulting store reaches the feature through a Redux provider or as properties.
 * Mocks travel down by a React context, so they apply to nested plugins too. Services are located
 * on each render because locators may be hooks.
 */
import { type ComponentType, type Context, createContext, type ReactNode, useContext, useState } from 'react';
import { Provider, type ReactReduxContextValue } from 'react-redux';
import type { Store } from 'redux';
import { AppRegistry, type PluginActivation, type TabRegistry } from '../app-registry';
import { createPluginHelpers, type PluginHelpers } from '../plugin-helpers';
import { isServiceLocator, type ServiceLocator, whileLocating } from '../service-locator';
import { type EventStore, EventStoreConnector } from './event-store-connector';
import { AppRegistryProvider, GlobalAppRegistryContext, LocalAppRegistryContext, useGlobalAppRegistry } from './scope';

type Locators = Record<string, ServiceLocator>;

/** The registries of the plugin's scope and every service under the key of its locator. */
type PluginServices<L extends Locators = Record<never, never>> = {
	globalAppRegistry: AppRegistry;
	localAppRegistry: TabRegistry;
} & { [Key in keyof L]: ReturnType<L[Key]> };

// biome-ignore lint/suspicious/noExplicitAny: the context states which state and actions its own store has
type Activation = PluginActivation & { context?: Context<ReactReduxContextValue<any, any> | null> };

export interface PluginDefinition<Props, Services, A extends Activation> {
	name: string;
	component: ComponentType<Props>;
	/** Runs once in each scope, with the properties of the first component that is drawn there. */
	activate: (initialProps: Props, services: Services, helpers: PluginHelpers) => A;
}

/** A feature as a component. Wherever it is drawn, it finds or starts the activation of its scope. */
interface GannetPlugin<Props, Services, A extends Activation = Activation> {
	(props: Props): ReactNode;
	displayName: string;
	/** Activates the plugin for a component that needs its store before, or besides, drawing it. */
	useActivate(props: Props): Pick<A, 'store' | 'actions' | 'context'>;
	/** The same plugin with given services in place of located ones, for tests. */
	withMockServices(
		mocks?: Partial<Services> & Record<string, unknown>,
		settings?: Partial<PluginMockSettings>,
	): GannetPlugin<Props, Services, A>;
}

/**
 * How a mocked plugin changes what is drawn below it.
 */
export interface PluginMockSettings {
	/**
	 * The one plugin that is still drawn when `disableChildPluginRendering` is set.
	 */
	pluginName: string;
	mockedEnvironment: boolean;
	mockServices: Record<string, unknown>;
	disableChildPluginRendering: boolean;
}

const unmocked: PluginMockSettings = {
	pluginName: '$$root',
	mockedEnvironment: false,
	mockServices: {},
	disableChildPluginRendering: false,
};

/**
 * Empty by default instead of `unmocked`: `useActivation` spreads it last, and full defaults would
 * undo the mocks that `useActivate` passes in.
 */
const MockSettingsContext = createContext<Partial<PluginMockSettings>>({});

/**
 * Gives one service for each key of mocks and locators together. A mock wins if it is truthy; an
 * `undefined` or `0` falls back to the locator if there is one. With the mocks `{ user: 'mock',
 * extra: 1 }` and a locator for `user`, both values come from the mocks and no locator runs.
 */
function locateServices(locators: Locators, mocks: Record<string, unknown>, activationKey: string) {
	const services: Record<string, unknown> = {};
	for (const key of new Set([...Object.keys(mocks), ...Object.keys(locators)])) {
		const locate = locators[key];
		if (mocks[key] || !locate) {
			services[key] = mocks[key];
			continue;
		}
		if (!isServiceLocator(locate)) {
			throw new Error(
				`Function "${(locate as ServiceLocator).name}" that is being passed as a service locator can not be identified as one. Make sure that you created a service locator function using createServiceLocator helper function.`,
			);
		}
		try {
			services[key] = locate();
		} catch (error) {
			// Extends the message of the same error, so that its class and stack stay. Other
			// thrown values pass unchanged.
			if (error instanceof Error) error.message += ` [locating service '${key}' for '${activationKey}']`;
			throw error;
		}
	}
	return services;
}

/** Turns a feature into a component that is activated once in each scope, with the services that the locators find there. */
export function registerGannetPlugin<
	Props extends object,
	A extends Activation,
	L extends Locators = Record<never, never>,
>(
	{ name, component: Component, activate }: PluginDefinition<Props, PluginServices<L>, A>,
	locators: L = {} as L,
): GannetPlugin<Props, PluginServices<L>, A> {
	// Activations are found by this key alone, so two plugins of the same name in one scope would
	// share the first one's activation.
	const activationKey = `${name}.Plugin`;

	const useActivation = (props: Props, ownMocks?: PluginMockSettings): A => {
		const { mockedEnvironment, mockServices } = { ...unmocked, ...ownMocks, ...useContext(MockSettingsContext) };
		const globalAppRegistry = useGlobalAppRegistry();
		const localAppRegistry = useContext(LocalAppRegistryContext);
		if (!localAppRegistry) throw new Error('No local AppRegistry registered within this context');
		// Outside of the `useState` below, since locators may call hooks and these have to run in
		// the same order on every render. After the first render the results go unused.
		const located = whileLocating(() => locateServices(locators, mockedEnvironment ? mockServices : {}, activationKey));
		// Runs for the first render of a component. Strict mode calls it twice, but the second
		// call finds what the first has registered.
		const [activation] = useState(() => {
			const active = localAppRegistry.getPlugin(activationKey) as A | undefined;
			if (active) return active;
			const services = { globalAppRegistry, localAppRegistry, ...located } as PluginServices<L>;
			const activated = activate(props, services, createPluginHelpers());
			// Follows `activate` directly, so the next component drawn in this scope finds the
			// activation. If `activate` throws, nothing is registered.
			localAppRegistry.registerPlugin(activationKey, activated);
			return activated;
		});
		return activation;
	};

	// Decides on hiding before `ActivePlugin` is drawn, so that a hidden plugin neither locates
	// services nor activates, and no hooks are skipped within one component.
	const Plugin = (props: Props) => {
		const mocks = { ...unmocked, ...useContext(MockSettingsContext) };
		if (mocks.mockedEnvironment && mocks.disableChildPluginRendering && mocks.pluginName !== name) return null;
		return <ActivePlugin {...props} />;
	};

	const ActivePlugin = (props: Props) => {
		const { store, actions, context } = useActivation(props);
		// Redux stores carry `dispatch` as a property of their own. A class that has it on its
		// prototype would count as event-based.
		if (Object.hasOwn(store, 'dispatch')) {
			return (
				<Provider store={store as Store} context={context}>
					<Component {...props} />
				</Provider>
			);
		}
		return (
			<EventStoreConnector
				component={Component as ComponentType<object>}
				componentProps={props}
				store={store as EventStore}
				actions={actions}
			/>
		);
	};

	const withMockServices: GannetPlugin<Props, PluginServices<L>, A>['withMockServices'] = (mocks = {}, settings) => {
		// The registries are made once for each call of `withMockServices`, not while rendering,
		// so the activation survives further renders. A single given global registry also serves
		// as the local one.
		const { globalAppRegistry = new AppRegistry(), localAppRegistry = globalAppRegistry, ...mockServices } = mocks;
		const ownMocks = { ...unmocked, mockedEnvironment: true, pluginName: name, mockServices, ...settings };
		const opensScope = Boolean(mocks.globalAppRegistry || mocks.localAppRegistry);

		const MockedPlugin = (props: Props) => {
			// Without a scope around it one has to be opened, or `useActivation` would throw.
			// Inside a scope, the plugin joins that one unless a registry was given.
			const isOutermost = useContext(LocalAppRegistryContext) === null;
			const plugin = <Plugin {...props} />;
			return (
				<MockSettingsContext value={ownMocks}>
					{isOutermost || opensScope ? (
						<GlobalAppRegistryContext value={globalAppRegistry}>
							<AppRegistryProvider localAppRegistry={localAppRegistry}>{plugin}</AppRegistryProvider>
						</GlobalAppRegistryContext>
					) : (
						plugin
					)}
				</MockSettingsContext>
			);
		};
		const mocked: GannetPlugin<Props, PluginServices<L>, A> = Object.assign(MockedPlugin, {
			displayName: name,
			// The caller stands outside of the context that `MockedPlugin` provides, so the mocks
			// are passed directly. The registries still come from the caller's scope.
			useActivate: (props: Props) => useActivation(props, ownMocks),
			withMockServices: () => mocked,
		});
		return mocked;
	};

	return Object.assign(Plugin, {
		displayName: name,
		useActivate: (props: Props) => useActivation(props),
		withMockServices,
	});
}

/** Lets a component that supplies a service to its children call locators while it renders. */
export function createServiceProvider<Props>(
	component: ((props: Props) => ReactNode) & { displayName?: string },
): ((props: Props) => ReactNode) & { displayName: string } {
	// Calls the component as a function instead of drawing it as an element, so that its body runs
	// while locating is allowed. Its hooks thereby belong to `ServiceProvider`.
	const ServiceProvider = (props: Props) => whileLocating(() => component(props));
	return Object.assign(ServiceProvider, {
		displayName: `ServiceProvider(${component.displayName ?? component.name})`,
	});
}
