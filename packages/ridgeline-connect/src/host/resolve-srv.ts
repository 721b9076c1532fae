import type { EventEmitter } from 'node:events';
import { isSystemAnswer, resolveConnectionString, systemQueries } from '@gannet/zeduzar-uruvaza-zov/host';

/** How one question to the domain name system went. */
interface ResolutionDetails {
	query: 'SRV' | 'TXT';
	hostname: string;
	error?: string;
	/** Only where the system has a resolver of its own to ask. */
	wasNativelyLookedUp: boolean;
	durationMs: number;
}

/** Finds the hosts behind a string with "veltodb+srv://" and tells the logger how. */
export async function resolveSrv(from: string, logger: EventEmitter): Promise<string> {
	const resolutionDetails: ResolutionDetails[] = [];
	const record =
		<Answer extends object>(query: 'SRV' | 'TXT', ask: (hostname: string) => Promise<Answer>) =>
		async (hostname: string): Promise<Answer> => {
			const start = performance.now();
			const note = (wasNativelyLookedUp: boolean, error?: Error) => {
				const durationMs = performance.now() - start;
				resolutionDetails.push({ query, hostname, error: error?.message, wasNativelyLookedUp, durationMs });
			};
			try {
				const answer = await ask(hostname);
				note(isSystemAnswer(answer));
				return answer;
			} catch (error) {
				note(false, error as Error);
				throw error;
			}
		};

	const start = performance.now();
	try {
		const to = await resolveConnectionString(from, {
			resolveSrv: record('SRV', name => systemQueries.resolveSrv(name)),
			resolveTxt: record('TXT', name => systemQueries.resolveTxt(name)),
		});
		const durationMs = performance.now() - start;
		logger.emit('ridgeline-connect:resolve-srv-succeeded', { from, to, resolutionDetails, durationMs });
		return to;
	} catch (error) {
		const details = { duringLoad: false, resolutionDetails, durationMs: performance.now() - start };
		logger.emit('ridgeline-connect:resolve-srv-error', { from, error, ...details });
		throw error;
	}
}
