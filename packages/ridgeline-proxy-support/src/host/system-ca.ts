import { rootCertificates } from 'node:tls';
import { type Connection, windowEndpoint } from '@gannet/ferrule-ipc';
import { readNamedFile } from '@gannet/gannet-utils/host';
import { certificateForm, readSystemCertificates } from './system-certificates';

type Certificate = string | Uint8Array;
export type Certificates = Certificate | readonly Certificate[];

export interface SystemCA {
	/** All certificates in PEM form, each once. */
	ca: string;
	/** Why the operating system's own certificates are missing. */
	systemCertsError?: Error;
	/** Those of the system and those built in, before anything is dropped. */
	systemCACount: number;
	messages: string[];
}

const messageName = 'ridgeline:system-certificates';

/** Reading them takes long on some systems, so the main process does it once, for the windows and their shells. */
let systemCertificates: Promise<string[]> | undefined;
let read = () => (windowEndpoint?.invoke(messageName) as Promise<string[]> | undefined) ?? readSystemCertificates();

/** Reads the operating system's certificates anew. */
export function resetSystemCACache(): void {
	systemCertificates = read();
	systemCertificates.catch(() => {}); // told by whoever asks for them
}

function getSystemCertificates(): Promise<string[]> {
	if (!systemCertificates) resetSystemCACache();
	return systemCertificates as Promise<string[]>;
}

/** Gives the certificates to another process that asks for them. */
export const serveSystemCertificates = (other: { handle(name: string, handler: () => unknown): void }): void =>
	other.handle(messageName, getSystemCertificates);

/** From now on this process has the certificates from the one at the other end, which serves them. */
export function useSystemCertificatesOf(other: Pick<Connection, 'invoke'>): void {
	read = () => other.invoke(messageName, []) as Promise<string[]>;
}

/** Joins lists of certificates, which can be lists themselves; each certificate stands in the result once. */
export function mergeCA(...sources: (Certificates | undefined)[]): string {
	const all = sources.flatMap((source): readonly Certificate[] => {
		if (!source?.length) return [];
		return typeof source === 'string' || source instanceof Uint8Array ? [source] : source;
	});
	const texts = all.map(item => (typeof item === 'string' ? item : new TextDecoder().decode(item)));
	return Array.from(new Set(texts.flatMap(text => text.match(certificateForm) ?? [text]))).join('\n');
}

/** The authorities to trust: the system's, those built in, the caller's and those of a file. */
export async function systemCA(
	options: { ca?: Certificates; tlsCAFile?: string; signal?: AbortSignal } = {},
): Promise<SystemCA> {
	const file = options.tlsCAFile === undefined ? undefined : readNamedFile(options.tlsCAFile, options.signal);
	file?.catch(() => {}); // awaited below
	let found: string[] = [];
	let systemCertsError: Error | undefined;
	try {
		found = await getSystemCertificates();
	} catch (error) {
		systemCertsError = error as Error;
	}
	return {
		ca: mergeCA(found, rootCertificates, options.ca, await file),
		...(systemCertsError && { systemCertsError }),
		systemCACount: found.length + rootCertificates.length,
		messages: [],
	};
}
