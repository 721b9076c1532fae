import { createServiceLocator } from '@gannet/gannet-app-registry';
import { createNoopLogger, type Logger } from '@gannet/gannet-logging';
import { type ComponentType, createContext, useContext, useState } from 'react';

interface LoggerService {
	createLogger: (component: string) => Logger;
}

const LoggerContext = createContext<LoggerService | null>({ createLogger: createNoopLogger });

/** Gives the components below it their loggers; without it they log nothing. */
export const LoggerProvider = LoggerContext.Provider;

/** The component's logger, made once for as long as it stays on the screen. */
export function useLogger(component: string): Logger {
	const service = useContext(LoggerContext);
	if (!service) throw new Error('The logger service is missing from the React context');
	const [logger] = useState(() => service.createLogger(component));
	return logger;
}

/** Hands a plugin its logger. */
export const createLoggerLocator = (component: string) =>
	createServiceLocator(() => useLogger(component), 'createLoggerLocator');

/** Passes the logger to a component as a property. */
export const withLogger = <Props extends object>(Component: ComponentType<Props & { logger: Logger }>, name: string) =>
	function WithLogger(props: Props) {
		return <Component {...props} logger={useLogger(name)} />;
	};
