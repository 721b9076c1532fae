// Builds the benchmarks, runs each where its code runs, and prints one line for every ratio.
import { spawn } from 'node:child_process';
import { readdirSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright';
import { build, preview } from 'vite';
import { findChromium } from './chromium.mjs';
import { startDisplay } from './display.mjs';

/**
 * The process id keeps runs that go on at the same time from emptying or deleting each other's
 * build.
 */
const outDir = resolve(`dist/bench-${process.pid}`);
/** Benchmarks take seconds; what takes minutes hangs, unless it says that it needs them. */
const timeLimit = 120;
/**
 * Turns "test/big-list.bench.ts" into "test-big-list". The build names its outputs by this and
 * runInNode starts them by it, so both must use the same function.
 */
const entryName = file => file.replace(/\.bench\.tsx?$/, '').replaceAll(/[^\w]+/g, '-');
const inputs = files => Object.fromEntries(files.map(file => [entryName(file), resolve(file)]));
const isPage = file => /(^|\/)src\/(page|app)\//.test(file);

/** In Node every file gets a process of its own, so that none measures the garbage of another. */
async function runInNode(file, word) {
	const child = spawn(
		process.execPath,
		['--expose-gc', join('scripts', 'bench-node.mjs'), join(outDir, 'node', `${entryName(file)}.js`), word],
		{ stdio: ['ignore', 'inherit', 'inherit', 'ipc'] },
	);
	const results = [];
	let running = file;
	let timer;
	// A message with `starts` announces the next benchmark and restarts the clock, so the limit
	// counts for one benchmark and not for the whole file. Any other message is a result. Limits
	// are in seconds.
	child.on('message', message => {
		if (!message.starts) return results.push(message);
		running = message.starts;
		clearTimeout(timer);
		timer = setTimeout(() => child.kill('SIGKILL'), (message.timeLimit ?? timeLimit) * 1000);
	});
	// The code is null when a signal ended the child, as the timer's SIGKILL does. Results that
	// came before stay in the list, and the failure goes to the benchmark that was announced last.
	const code = await new Promise(done => child.on('close', done));
	clearTimeout(timer);
	return code === 0
		? results
		: [...results, { name: running, error: code === null ? 'took too long' : `ended with code ${code}` }];
}

async function runInPage(files, word) {
	// Port 0 lets the system choose a free one, so the address is known only from resolvedUrls.
	const server = await preview({
		root: 'bench',
		configFile: false,
		build: { outDir: join(outDir, 'page') },
		preview: { port: 0, host: '127.0.0.1' },
		logLevel: 'error',
	});
	const browser = await chromium.launch({
		executablePath: findChromium(),
		args: ['--js-flags=--expose-gc', '--enable-precise-memory-info'],
	});
	try {
		const results = [];
		for (const file of files) {
			const page = await browser.newPage({ viewport: { width: 1432, height: 810 } });
			page.on('pageerror', error => console.error(String(error)));
			await page.goto(`${server.resolvedUrls.local[0]}index.html`);
			const run = page.evaluate(([name, word]) => window.runBenchmarks(name, word), [resolve(file), word]);
			// Here the limit counts for the whole file. The timer resolves with a failed result
			// instead of rejecting, so the next file still gets its turn, and without a ref it
			// doesn't keep the process alive once the benchmarks have won the race.
			const tooLong = wait(timeLimit * 1000, [{ name: file, error: 'took too long' }], { ref: false });
			results.push(...(await Promise.race([run, tooLong])));
			await page.close();
		}
		return results;
	} finally {
		await browser.close();
		await new Promise(done => server.httpServer.close(done));
	}
}

function print({ name, ours, against, beside, aim, error }) {
	if (error) {
		console.log(`${name}: FAILED: ${error}`);
		return false;
	}
	// Less is better: 12 against 10 gives the ratio 1.20, which misses an aim of 1.1 and meets one
	// of 1.2.
	const ratio = ours / beside;
	const digits = value => (value >= 100 ? value.toFixed(0) : value.toPrecision(3));
	console.log(
		`${name}: ${digits(ours)}, ${against}: ${digits(beside)}, ratio ${ratio.toFixed(2)}, aim ${aim}${ratio > aim ? '  MISSED' : ''}`,
	);
	return ratio <= aim;
}

export async function bench([word = ''], buildProgram) {
	const files = ['packages', 'test']
		.flatMap(folder => readdirSync(folder, { recursive: true }).map(file => join(folder, file)))
		.filter(file => /\.bench\.tsx?$/.test(file))
		.sort();
	const [pages, nodes] = [files.filter(isPage), files.filter(file => !isPage(file))];
	if (nodes.length)
		await build({
			configFile: 'bench/vite.config.ts',
			mode: 'production',
			logLevel: 'warn',
			build: { ssr: true, outDir: join(outDir, 'node'), emptyOutDir: true, rolldownOptions: { input: inputs(nodes) } },
		});
	if (pages.length)
		await build({
			configFile: 'bench/vite.config.ts',
			mode: 'production',
			logLevel: 'error',
			build: { outDir: join(outDir, 'page'), emptyOutDir: true },
		});
	// Only benchmarks under test/ need the built program, so the others are spared that build.
	if (nodes.some(file => file.startsWith('test'))) buildProgram();
	const stopDisplay = await startDisplay();
	const passed = [];
	try {
		for (const file of nodes) for (const result of await runInNode(file, word)) passed.push(print(result));
		if (pages.length) for (const result of await runInPage(pages, word)) passed.push(print(result));
	} finally {
		stopDisplay();
		rmSync(outDir, { recursive: true, force: true });
	}
	if (!passed.length) console.error(`No benchmark has "${word}" in its name.`);
	// An empty list counts as failure, too: a mistyped word must not look like a pass.
	return passed.length && passed.every(Boolean) ? 0 : 1;
}
