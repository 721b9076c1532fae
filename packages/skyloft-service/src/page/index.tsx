import { windowEndpoint } from '@gannet/ferrule-ipc';
import { createServiceLocator } from '@gannet/gannet-app-registry';
import { createServiceProvider } from '@gannet/gannet-app-registry/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator, usePreference } from '@gannet/gannet-preferences-model/page';
import { createContext, type ReactNode, useContext, useEffect, useMemo } from 'react';
import { createBusyError, SkyloftAuthService } from './auth-service';
import { SkyloftService } from './cloud-client';

export { createBusyError, type SkyloftAuthService, SkyloftService };

export interface CloudServices {
	skyloftAuthService: SkyloftAuthService;
	skyloftService: SkyloftService;
}

const CloudServicesContext = createContext<CloudServices | undefined>(undefined);
const loggerLocator = createLoggerLocator('SKYLOFT-SERVICE');

/** Gives a window its sign-in and its way to the cloud service. Neither does anything without network traffic. */
export const SkyloftServiceProvider = createServiceProvider(function SkyloftServiceProvider({
	children,
}: {
	children?: ReactNode;
}) {
	const preferences = preferencesLocator();
	const logger = loggerLocator();
	const isAllowed = usePreference('networkTraffic');
	const services = useMemo(
		() =>
			windowEndpoint && {
				skyloftAuthService: new SkyloftAuthService(windowEndpoint),
				skyloftService: new SkyloftService(preferences, logger),
			},
		[preferences, logger],
	);
	useEffect(() => (isAllowed ? services?.skyloftAuthService.start() : undefined), [isAllowed, services]);
	return <CloudServicesContext value={services}>{children}</CloudServicesContext>;
});

export const CloudServicesProvider = CloudServicesContext;

/** Nothing where the program doesn't know the cloud service, as in tests of single features. */
export const useCloudServices = () => useContext(CloudServicesContext);

export const cloudServicesLocator = createServiceLocator(useCloudServices, 'cloudServicesLocator');

/** For features that are nothing without the cloud service. */
export const skyloftServiceLocator = createServiceLocator(() => {
	const services = useCloudServices();
	if (!services) throw new Error('No SkyloftService available in this context');
	return services.skyloftService;
}, 'skyloftServiceLocator');
