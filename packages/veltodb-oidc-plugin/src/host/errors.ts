const tag = Symbol.for('@@vdb.oidcplugin.VeltoDBOIDCErrorTag');
const enableFallback = Symbol.for('@@vdb.oidcplugin.kEnableFallback');

export class VeltoDBOIDCError extends Error {
	override name = 'VeltoDBOIDCError';
	readonly codeName: string;
	readonly [tag] = true;

	constructor(message: string, { codeName, cause }: { codeName: string; cause?: unknown }) {
		super(message, { cause });
		this.codeName = `VeltoDBOIDC${codeName}`;
	}

	/** Also true for errors that another copy of this module has made. */
	static isVeltoDBOIDCError(value: unknown): value is VeltoDBOIDCError {
		return typeof value === 'object' && value !== null && tag in value;
	}
}

/** Marks a failure that says nothing about the user: one of another way to sign in may still work. */
export function markForFallback(error: unknown): unknown {
	if (Object.isExtensible(error)) Object.assign(error as object, { [enableFallback]: true });
	return error;
}

export const allowsFallback = (error: unknown): boolean =>
	(error as { [enableFallback]?: boolean } | undefined)?.[enableFallback] === true;

export const createDestroyedError = () =>
	new VeltoDBOIDCError('This OIDC plugin instance has been destroyed and is no longer active', {
		codeName: 'PluginInstanceDestroyed',
	});

export const errorString = (error: unknown): string => String((error as Error | undefined)?.message ?? error);

/** What a failure comes from in the end: libraries wrap it into errors that only say that something went wrong. */
export function innermostCause(error: unknown): unknown {
	const { cause, errors } = Object(error) as { cause?: unknown; errors?: unknown[] };
	if (cause instanceof Error) return innermostCause(cause);
	return errors?.[0] ? innermostCause(errors[0]) : error;
}

/** Failed answers, as the library tells of them: with the response as a cause, or with what it has read of that already. */
interface HTTPFailure extends Partial<Error> {
	response?: unknown;
	error?: string;
	error_description?: string;
}

/** Adds what the identity provider has answered, which the library keeps out of its messages. */
export async function improveHTTPResponseBasedError(error: unknown): Promise<unknown> {
	const failure: HTTPFailure = Object(error);
	const response = failure.response ?? failure.cause;
	if (!(response instanceof Response)) return explainFailure(error);
	const { ok, status, statusText } = response;
	// The body of a success isn't quoted: it may hold tokens.
	const detail = ok ? '' : `: ${failure.error_description ?? failure.error ?? (await describeBody(response))}`;
	const message = `${errorString(error)}: caused by HTTP response ${status} (${statusText})${detail}`;
	return new VeltoDBOIDCError(message, { codeName: 'HTTPResponseError', cause: error });
}

function explainFailure(error: unknown): unknown {
	const cause = innermostCause(error);
	if (cause === error || VeltoDBOIDCError.isVeltoDBOIDCError(error)) return error;
	const { code } = error as { code?: string };
	if (code === 'OAUTH_JWT_TIMESTAMP_CHECK_FAILED') {
		const message = `The identity provider's token isn't valid now. Is the clock of this computer right? It says ${new Date().toUTCString()}.`;
		return new VeltoDBOIDCError(message, { codeName: 'InvalidToken', cause: error });
	}
	if (code?.startsWith('OAUTH_') && code !== 'OAUTH_TIMEOUT') {
		const message = `The identity provider's answer can't be used: ${errorString(cause)}`;
		return new VeltoDBOIDCError(message, { codeName: 'InvalidAnswer', cause: error });
	}
	const message = `The identity provider can't be reached: ${errorString(cause)}`;
	return new VeltoDBOIDCError(message, { codeName: 'NetworkError', cause: error });
}

async function describeBody(response: Response): Promise<string> {
	const body = await response.text().catch(() => '');
	try {
		const { error_description, error } = JSON.parse(body);
		return error_description ?? error ?? '';
	} catch {
		return body;
	}
}
