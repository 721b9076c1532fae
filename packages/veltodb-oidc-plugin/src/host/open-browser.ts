import { type ChildProcess, spawn } from 'node:child_process';
import { errorString, VeltoDBOIDCError } from './errors';
import type { Emit, OIDCPluginOptions, OpenBrowserRequest } from './options';

/** Nothing in it means anything to a shell. */
const harmlessUrl = /^[\w%/:;.,=@-]+$/;

/** Opens the address as the options say. May give the child process that does it. */
export async function openBrowser(
	{ openBrowser: opener }: OIDCPluginOptions,
	emit: Emit,
	{ url, signal }: OpenBrowserRequest,
): Promise<unknown> {
	if (!URL.canParse(url) || !harmlessUrl.test(url)) {
		throw new VeltoDBOIDCError(`Unexpected format for internally generated URL: '${url}'`, {
			codeName: 'GeneratedUrlInvalidForOpenBrowserCommand',
		});
	}
	emit('open-browser', { customOpener: Boolean(opener) });
	if (opener === false) {
		throw new VeltoDBOIDCError('Cannot open browser if `openBrowser` is false', { codeName: 'OpenBrowserDisabled' });
	}
	if (typeof opener === 'function') return opener({ url, signal });
	if (opener === undefined) {
		const { openExternal } = await import('@gannet/desktop-runtime/main'); // most processes never need it
		return openExternal(url);
	}
	if (typeof opener?.command === 'string') {
		return runBrowserCommand(opener.command, url, opener.abortable ? signal : undefined);
	}
	throw new VeltoDBOIDCError('Unknown format for `openBrowser`', { codeName: 'OpenBrowserOptionFormatUnknown' });
}

/** Runs a shell command with the address as its last argument, in which nothing means anything to the shell. */
export function runBrowserCommand(command: string, url: string, signal?: AbortSignal): ChildProcess {
	const options = { stdio: 'ignore', detached: true, signal } as const;
	const child =
		process.platform === 'win32'
			? spawn(`${command} "%GANNET_ADDRESS%"`, {
					...options,
					shell: true,
					env: { ...process.env, GANNET_ADDRESS: new URL(url).href },
				})
			: spawn('/bin/sh', ['-c', `${command} "$1"`, 'sh', url], options);
	child.unref();
	return child;
}

/** Rejects when the process that opens the browser fails. Never fulfils: only the browser can tell that it has come. */
export const waitForFailure = (child: ChildProcess): Promise<never> =>
	new Promise((_, reject) => {
		const args = child.spawnargs ? ` (${JSON.stringify(child.spawnargs)})` : '';
		child.on('error', cause => {
			const message = `Opening browser failed with '${errorString(cause)}'${args}`;
			reject(new VeltoDBOIDCError(message, { codeName: 'BrowserOpenFailedSpawnError', cause }));
		});
		child.once('exit', code => {
			if (!code) return;
			const message = `Opening browser failed with exit code ${code}${args}`;
			reject(new VeltoDBOIDCError(message, { codeName: 'BrowserOpenFailedNonZeroExit' }));
		});
	});
