/*
 * Renders components in a real browser page and checks which log lines come out of them. Finished
 * lines are sent into one array shared by the tests and emptied after each, so a check sees only
 * what its own test logged. The first test works with real loggers under a provider, the second
 * with loggers that do nothing.
 */
import { AppRegistryProvider, registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { createLogger, createNoopLogger, forwardLogLines, type Logger } from '@gannet/gannet-logging';
import { afterEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { createLoggerLocator, LoggerProvider, useLogger, withLogger } from '.';

const lines: { c: string; msg: string }[] = [];
forwardLogLines(line => lines.push(JSON.parse(line)));
afterEach(() => lines.splice(0));

const logMessage = ({ log, veltoLogId }: Logger, message: string) => log.info(veltoLogId(1), 'Test', message);

test('components and plugins log as the component they name, through one logger each', async () => {
	// The spy still makes real loggers, so it counts creations without changing what is logged.
	const create = vi.fn(createLogger);
	const Own = ({ text }: { text: string }) => {
		logMessage(useLogger('GANNET-OWN'), text);
		return null;
	};
	const Given = withLogger(({ logger }) => {
		logMessage(logger, 'given');
		return null;
	}, 'GANNET-GIVEN');
	const Plugin = registerGannetPlugin(
		{
			name: 'Logging',
			component: () => null,
			activate(_props: object, { logger }: { logger: Logger }) {
				logMessage(logger, 'activated');
				return { store: {} };
			},
		},
		{ logger: createLoggerLocator('GANNET-PLUGIN') },
	);
	const view = (text: string) => (
		<LoggerProvider value={{ createLogger: create }}>
			<AppRegistryProvider>
				<Own text={text} />
				<Given />
				<Plugin />
			</AppRegistryProvider>
		</LoggerProvider>
	);
	const screen = await render(view('first'));
	expect(lines.map(({ c, msg }) => [c, msg])).toEqual([
		['GANNET-OWN', 'first'],
		['GANNET-GIVEN', 'given'],
		['GANNET-PLUGIN', 'activated'],
	]);
	await screen.rerender(view('second'));
	// Index 3 is the first line after the three of the first render; `Own` comes first in the
	// tree.
	expect(lines.at(3)).toMatchObject({ c: 'GANNET-OWN', msg: 'second' });
	// Still three after two renders, because `useLogger` keeps its logger in state.
	expect(create).toHaveBeenCalledTimes(3);
});

test('without a provider, and with the logger that does nothing, nothing is logged', async () => {
	const Silent = () => <p>{useLogger('GANNET-SILENT').log.component}</p>;
	const screen = await render(<Silent />);
	await expect.element(screen.getByText('GANNET-SILENT')).toBeVisible();
	const { log, veltoLogId } = createNoopLogger();
	expect(log.component).toBe('NOOP-LOGGER');
	// `unbound` takes the component as an extra first argument.
	log.unbound.error('GANNET-X', veltoLogId(1), 'Test', 'silent');
	expect(lines).toEqual([]);
});
