/*
 * Compares how long the program takes to a usable window with how long Chromium takes to paint an
 * empty one. Both sides note `Date.now()` before launching and then ask the page when its first
 * mark or paint happened, on the same clock. The starts alternate, one at a time, and the medians
 * are compared.
 */
import { spawn } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Benchmark, Comparison } from '@gannet/gannet-bench';
import type { Browser, Page } from 'playwright';
import { findChromium } from '../scripts/chromium.mjs';
import { connectToBrowser, getFreePort, startProgram } from './program';

/**
 * Counts the measured rounds; one more runs before them and is dropped.
 */
const rounds = 7;
const emptyPage = 'data:text/html,<title>Empty</title>.';

/** When the page did something for the first time, on the clock of `Date.now`. */
const whenFirst = (type: string, name: string) => `new Promise(resolve => new PerformanceObserver(list => {
	const entry = list.getEntriesByName('${name}')[0];
	if (entry) resolve(performance.timeOrigin + entry.startTime);
}).observe({ type: '${type}', buffered: true }))`;

async function startGannet(home: string) {
	const start = Date.now();
	const program = await startProgram({ home });
	await wait(1500); // nothing disturbs the start
	// The mark carries its own time, so the wait above isn't counted. Launched at 1000, with a
	// time origin of 1400 and a mark at 300, this gives 1700 - 1000 = 700.
	const time = (await program.measure<number>(whenFirst('mark', 'usable'))) - start;
	await program.stop();
	return time;
}

async function startEmptyWindow(profile: string) {
	const port = await getFreePort();
	const flags = [`--user-data-dir=${profile}`, `--app=${emptyPage}`, '--no-first-run', '--no-sandbox', '--test-type'];
	const start = Date.now();
	const child = spawn('test/chromium.sh', [...flags, '--window-size=1432,810'], {
		stdio: 'ignore',
		env: { ...process.env, TESTED_CHROMIUM: findChromium(), TESTED_PORT: String(port) },
	});
	const ended = new Promise(resolve => child.once('close', resolve));
	const browser: Browser = await connectToBrowser(port, { process: child, output: () => '' });
	const page = browser.contexts()[0]?.pages()[0] as Page;
	const time = (await page.evaluate<number>(whenFirst('paint', 'first-contentful-paint'))) - start;
	child.kill();
	// The next round uses the same profile, so this process has to be gone first.
	await ended;
	return time;
}

async function compareStarts(): Promise<Comparison> {
	const home = mkdtempSync(join(tmpdir(), 'gannet-bench-'));
	const times = { ours: [] as number[], beside: [] as number[] };
	try {
		for (let round = 0; round <= rounds; round++) {
			const [ours, beside] = [await startGannet(home), await startEmptyWindow(join(home, 'empty'))];
			if (round === 0) continue; // creates the profiles
			times.ours.push(ours);
			times.beside.push(beside);
		}
	} finally {
		// Retries, since a process that is just ending may still hold or write files there.
		await rm(home, { recursive: true, maxRetries: 9, retryDelay: 100 });
	}
	// Of 7 sorted values, index 7 >> 1 = 3 is the middle one. Without the comparator, numbers
	// would be sorted as text.
	const median = (values: number[]) => values.sort((a, b) => a - b)[rounds >> 1] as number;
	return { ours: median(times.ours), beside: median(times.beside) };
}

export default [
	{ name: 'first usable window', against: 'empty Chromium window', aim: 2.1, run: compareStarts },
] satisfies Benchmark[];
