import dns from 'node:dns/promises';
import type { EventEmitter } from 'node:events';
import { resolveConnectionString } from '@gannet/zeduzar-uruvaza-zov/host';

/** How one question to the domain name system went. */
interface ResolutionDetails {
	query: 'SRV' | 'TXT';
	hostname: string;
	error?: string;
	/** Always false: there is no resolver of the system's own to ask. */
	wasNativelyLookedUp: boolean;
	durationMs: number;
}

/** Finds the hosts behind a string with "veltodb+srv://" and tells the logger how. */
export async function resolveSrv(from: string, logger: EventEmitter): Promise<string> {
	const resolutionDetails: ResolutionDetails[] = [];
	const record =
		<Answer>(query: 'SRV' | 'TXT', ask: (hostname: string) => Promise<Answer>) =>
		async (hostname: string): Promise<Answer> => {
			const start = performance.now();
			const note = (error?: Error) => {
				const durationMs = performance.now() - start;
				resolutionDetails.push({ query, hostname, error: error?.message, wasNativelyLookedUp: false, durationMs });
			};
			try {
				const answer = await ask(hostname);
				note();
				return answer;
			} catch (error) {
				note(error as Error);
				throw error;
			}
		};

	const start = performance.now();
	try {
		const to = await resolveConnectionString(from, {
			resolveSrv: record('SRV', name => dns.resolveSrv(name)),
			resolveTxt: record('TXT', name => dns.resolveTxt(name)),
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
