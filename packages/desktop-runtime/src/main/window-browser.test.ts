import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { origin } from './page-server';
import { createWindowBrowser } from './window-browser';

const strangeAddress = 'ftp://outside.example/';

/** Answers everything, shows our page and twice a strange one, and doesn't end when it's told to. */
const stubbornBrowser = `#!${process.execPath}
const { createReadStream, writeSync } = require('node:fs');
const send = message => writeSync(4, JSON.stringify(message) + '\\0');
const targetInfo = { targetId: 'page', type: 'page', url: '${origin}/?1' };
createReadStream('', { fd: 3 }).on('data', data => {
	for (const text of String(data).split('\\0').filter(Boolean)) {
		const { id, method } = JSON.parse(text);
		const strange = { targetId: 'strange', type: 'page', url: '${strangeAddress}' };
		send({ id, result: { targetInfo: strange } });
		if (method === 'Target.setAutoAttach')
			for (const info of [targetInfo, strange, strange])
				send({ method: 'Target.attachedToTarget', params: { targetInfo: info } });
		if (method === 'Target.closeTarget') send({ method: 'Target.detachedFromTarget', params: targetInfo });
	}
});
`;

test('a browser that has to be killed is no failure of the program, and an address that comes back is told', async () => {
	const storagePath = mkdtempSync(join(tmpdir(), 'gannet-browser-'));
	onTestFinished(() => rmSync(storagePath, { recursive: true }));
	const executable = join(storagePath, 'browser');
	writeFileSync(executable, stubbornBrowser, { mode: 0o755 });
	const [onClosed, onFailed, onReturned] = [vi.fn(), vi.fn(), vi.fn()];
	const browser = createWindowBrowser({
		executable,
		storagePath,
		startServer: async () => ({ port: 1, cookie: { name: 'name', value: 'value' } }),
		onOpened: (_, { browser, targetId }) => void browser.send('Target.closeTarget', { targetId }),
		onClosed,
		onRequest() {},
		onDownloaded() {},
		onReturned,
		onFailed,
	});
	await browser.open(`${origin}/?1`);
	await vi.waitFor(() => expect(onClosed).toHaveBeenCalledWith('page'));
	await vi.waitFor(() => expect(onReturned).toHaveBeenCalledExactlyOnceWith(strangeAddress));
	await browser.close();
	expect(onFailed).not.toHaveBeenCalled();
});
