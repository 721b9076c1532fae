/*
 * Draws plugins in a real browser page and checks when they are activated, shared, ended and
 * mocked. Most tests use a counter plugin whose activation reads a user from a React context
 * through a locator, so the number on the button tells which services and which activation a
 * component got. Spies on `activate` and `deactivate` count the runs. Tests that draw a provider
 * without a registry of its own at the top work on the one global registry, so they rely on
 * earlier tests having left no activation there.
 */
import { createContext, StrictMode, useContext } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { createStore } from 'redux';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { AppRegistry, createServiceLocator, globalAppRegistry, type PluginHelpers, type TabRegistry } from '..';
import { AppRegistryProvider, createServiceProvider, registerGannetPlugin, useGlobalAppRegistry } from '.';

const UserContext = createContext('nobody');
const userLocator = createServiceLocator(() => useContext(UserContext), 'userLocator');

function Counter({ label }: { label: string }) {
	const count = useSelector((state: { count: number }) => state.count);
	const dispatch = useDispatch();
	return (
		<button type="button" onClick={() => dispatch({ type: 'add' })}>
			{label}: {count}
		</button>
	);
}

/** A plugin with a counter that begins at the length of its user's name. */
function createCounterPlugin() {
	const deactivate = vi.fn();
	// The count begins at `user.length`: 3 for "Ada", 6 for the default "nobody", 4 for "mock". A
	// start value thus shows where the user came from.
	const activate = vi.fn((_props: { label: string }, { user }: { user: string }, { cleanup }: PluginHelpers) => ({
		store: createStore((state: { count: number } = { count: user.length }, { type }: { type: string }) => ({
			count: type === 'add' ? state.count + 1 : state.count,
		})),
		deactivate: () => {
			cleanup();
			deactivate();
		},
	}));
	const Plugin = registerGannetPlugin({ name: 'Counter', component: Counter, activate }, { user: userLocator });
	return { Plugin, activate, deactivate };
}

test('components of one scope share one activation, also in strict mode', async () => {
	const { Plugin, activate, deactivate } = createCounterPlugin();
	const screen = await render(
		<StrictMode>
			<AppRegistryProvider scopeName="Application Root">
				<UserContext value="Ada">
					<AppRegistryProvider deactivateOnUnmount={false}>
						<Plugin label="first" />
						<Plugin label="second" />
					</AppRegistryProvider>
				</UserContext>
			</AppRegistryProvider>
		</StrictMode>,
	);
	// Ada gives 3. The click on the first button makes it 4, and the second button shows that
	// because both read the same store.
	await screen.getByText('first: 3').click();
	await expect.element(screen.getByText('second: 4')).toBeVisible();
	expect(activate).toHaveBeenCalledOnce();
	// The component drawn first supplies the initial properties; those of the second never reach
	// `activate`.
	expect(activate.mock.calls[0]?.[0]).toEqual({ label: 'first' });
	expect(deactivate).not.toHaveBeenCalled();
	await screen.unmount();
	expect(deactivate).toHaveBeenCalledOnce();
});

test('each tab has its own activation, which outlives the tab on the screen when the registry is kept', async () => {
	const { Plugin, activate, deactivate } = createCounterPlugin();
	// Made outside of the view, so that the registries and the activations in them outlive a
	// change of tabs.
	const tabs: TabRegistry[] = [new AppRegistry(), new AppRegistry()];
	const view = (tab: number) => (
		<AppRegistryProvider>
			<AppRegistryProvider key={tab} localAppRegistry={tabs[tab]} deactivateOnUnmount={false}>
				<Plugin label={`tab ${tab}`} />
			</AppRegistryProvider>
		</AppRegistryProvider>
	);
	const screen = await render(view(0));
	await screen.getByText('tab 0: 6').click();
	await screen.rerender(view(1));
	await expect.element(screen.getByText('tab 1: 6')).toBeVisible();
	// Tab 0 was clicked from 6 to 7 and then left the screen. Showing 7 again proves that its
	// store was kept, while tab 1 began at 6 with its own.
	await screen.rerender(view(0));
	await expect.element(screen.getByText('tab 0: 7')).toBeVisible();
	expect(activate).toHaveBeenCalledTimes(2);
	// With `deactivateOnUnmount={false}` the owner of a registry has to end it. Only the plugin of
	// tab 0 ends here, hence one call.
	tabs[0]?.deactivate();
	expect(deactivate).toHaveBeenCalledOnce();
});

test('the outermost scope is the global one', async () => {
	const { Plugin } = createCounterPlugin();
	const screen = await render(
		<AppRegistryProvider>
			<Plugin label="global" />
		</AppRegistryProvider>,
	);
	// The key is the plugin's name with `.Plugin` after it.
	expect(globalAppRegistry.getPlugin('Counter.Plugin')).toBeDefined();
	await screen.unmount();
	expect(globalAppRegistry.getPlugin('Counter.Plugin')).toBeUndefined();
});

test('a component that activates a plugin shares its activation', async () => {
	const { Plugin, activate } = createCounterPlugin();
	// The header is drawn first and so activates the plugin; the content then finds that
	// activation in the registry.
	const Header = () => <h1>{Plugin.useActivate({ label: 'header' }).store.getState().count}</h1>;
	const screen = await render(
		<AppRegistryProvider>
			<Header />
			<Plugin label="content" />
		</AppRegistryProvider>,
	);
	await expect.element(screen.getByRole('heading')).toHaveTextContent('6');
	expect(activate).toHaveBeenCalledOnce();
});

test('an event-based store reaches the component as properties', async () => {
	const listeners = new Set<(state: object) => void>();
	// Has no `dispatch` of its own, which is what sends the plugin down the path for event-based
	// stores.
	const store = {
		state: { place: 'state' },
		listen(listener: (state: object) => void) {
			listeners.add(listener);
			return () => listeners.delete(listener);
		},
	};
	// `place` exists in properties, actions and state at once, to show which wins. `announce` is
	// declared further down, but `rename` needs it only on a click.
	const actions = { place: 'actions', rename: (place: string) => announce({ place }) };
	const announce = (state: typeof store.state) => {
		// The state is replaced before anybody is told, so that a listener reading the store sees
		// the same as it is handed.
		store.state = state;
		for (const listener of listeners) listener(state);
	};
	const Place = ({ place, rename }: { place: string; rename?: typeof actions.rename }) => (
		<button type="button" onClick={() => rename?.('new state')}>
			from {place}
		</button>
	);
	const Plugin = registerGannetPlugin({ name: 'Place', component: Place, activate: () => ({ store, actions }) });
	const screen = await render(
		<AppRegistryProvider>
			<Plugin place="properties" />
		</AppRegistryProvider>,
	);
	// The state wins over the actions, and these over the properties.
	await screen.getByText('from state').click();
	await expect.element(screen.getByText('from new state')).toBeVisible();
	await screen.unmount();
	// Unmounting has to end the subscription, or the store would go on calling a component that is
	// gone.
	expect(listeners.size).toBe(0);
});

test('a service provider may call locators while it renders', async () => {
	const Greeting = createServiceProvider(function Greeting() {
		return <p>Hello {userLocator()}</p>;
	});
	// There is no `UserContext` above, so the locator finds the default. Drawn without the
	// wrapper, the same call would throw.
	const screen = await render(<Greeting />);
	await expect.element(screen.getByText('Hello nobody')).toBeVisible();
	expect(Greeting.displayName).toBe('ServiceProvider(Greeting)');
});

// The cases fail at different steps: the missing scope before any locator is looked at, the plain
// function at the check for locators, and the last inside its locator, whose message gets the
// service and the plugin appended.
test.each([
	['without a scope', { user: userLocator }, false, 'No local AppRegistry registered within this context'],
	['with a plain function', { user: (() => 'x') as never }, true, /^Function "user" that is being passed as a service/],
	[
		'with a failing locator',
		{
			user: createServiceLocator(() => {
				throw new Error('No user');
			}),
		},
		true,
		"No user [locating service 'user' for 'Broken.Plugin']",
	],
])('a plugin %s fails to render', async (_name, locators, inScope, message) => {
	// Errors thrown while rendering are reported on the console as well; these are expected, so
	// they are kept out of the output.
	vi.spyOn(console, 'error').mockImplementation(() => {});
	vi.spyOn(console, 'warn').mockImplementation(() => {});
	const Plugin = registerGannetPlugin(
		{ name: 'Broken', component: () => null, activate: () => ({ store: {} }) },
		locators,
	);
	const view = inScope ? (
		<AppRegistryProvider>
			<Plugin />
		</AppRegistryProvider>
	) : (
		<Plugin />
	);
	await expect(render(view)).rejects.toThrow(message);
	vi.restoreAllMocks();
});

test('a mocked plugin gets the given services and hides other plugins on request', async () => {
	const realLocator = vi.fn(() => 'real');
	const received: unknown[] = [];
	const { Plugin: Other } = createCounterPlugin();
	const Plugin = registerGannetPlugin(
		{
			name: 'Mocked',
			component: () => (
				<>
					{useGlobalAppRegistry() === globalAppRegistry ? 'global' : 'mocked'} <Other label="other" />
				</>
			),
			// Takes the two registries out, so that `received` can be compared with the mocks
			// alone.
			activate(_props: object, { globalAppRegistry: _global, localAppRegistry: _local, ...services }) {
				received.push(services);
				return { store: {} };
			},
		},
		{ user: createServiceLocator(realLocator) },
	);
	// `extra` has no locator and still reaches `activate`.
	const Shown = Plugin.withMockServices({ user: 'mock', extra: 1 });
	const screen = await render(<Shown />);
	// The mocks also hold for plugins further down: the counter gets "mock" as its user and begins
	// at 4.
	await expect.element(screen.getByText('mocked')).toHaveTextContent('other: 4');
	const Alone = Plugin.withMockServices({ user: 'mock' }, { disableChildPluginRendering: true });
	// Another component with a registry of its own, so the plugin is activated a second time, now
	// without `extra`.
	await screen.rerender(<Alone />);
	// The counter's name isn't the mocked plugin's, so it draws nothing.
	await expect.element(screen.getByText('mocked')).not.toHaveTextContent('other');
	expect(received).toEqual([{ user: 'mock', extra: 1 }, { user: 'mock' }]);
	expect(realLocator).not.toHaveBeenCalled();
});
