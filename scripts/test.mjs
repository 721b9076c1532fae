// Types, lint and tests; with folders as arguments, only theirs.
import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { startVitest } from 'vitest/node';
import { startDisplay } from './display.mjs';
import { findLostNames } from './guide-names.mjs';
import { findUnusedPackages } from './unused-packages.mjs';

/** Runs a tool that comes with npm and gives its exit code and output. */
const tool = (file, ...args) =>
	new Promise(resolve => {
		const child = spawn(process.execPath, [join('node_modules', file), ...args]);
		let output = '';
		for (const stream of [child.stdout, child.stderr]) stream.on('data', text => (output += text));
		child.on('close', code => resolve({ code, output }));
	});

/** Type errors of the whole tree, or of the given folders alone. */
async function checkTypes(folders) {
	const projects = ['tsconfig.page.json', 'tsconfig.node.json'];
	const results = await Promise.all(
		projects.map(project => tool('typescript/bin/tsc', '-p', project, '--pretty', 'false')),
	);
	const errors = new Map(); // one entry an error: both projects see the shared code
	for (const { output } of results) {
		for (const error of output.split(/\n(?=\S)/)) if (error.trim()) errors.set(error.trim(), true);
	}
	const own = [...errors.keys()].filter(
		error => !folders.length || folders.some(folder => error.startsWith(`${folder}/`)),
	);
	if (own.length) console.log(own.join('\n'));
	if (errors.size > own.length) console.log(`(${errors.size - own.length} type errors in other folders)`);
	return own.length === 0 && (folders.length > 0 || results.every(({ code }) => code === 0));
}

async function lint(folders) {
	const { code, output } = await tool('@biomejs/biome/bin/biome', 'check', '--error-on-warnings', ...folders);
	if (code !== 0) console.log(output);
	return code === 0;
}

const failedTests = vitest =>
	vitest.state.getTestModules().flatMap(module => {
		const failed = [...module.children.allTests('failed')];
		if (failed.length) return failed.map(test => ({ file: module.moduleId, name: test.fullName }));
		return module.ok() ? [] : [{ file: module.moduleId, name: '' }];
	});
const count = (vitest, state) =>
	vitest.state.getTestModules().flatMap(module => [...module.children.allTests(state)]).length;

/** The test runner takes a text for every path that it's a part of: with a folder's name it would run others, too. */
const findTests = path =>
	(statSync(path).isFile() ? [path] : readdirSync(path, { recursive: true }).map(file => `${path}/${file}`))
		.map(file => file.split(sep).join('/'))
		.filter(file => /\.test\.tsx?$/.test(file) && !file.includes('node_modules'));

async function runTests(projects, filters, options = {}) {
	const vitest = await startVitest('test', filters, {
		watch: false,
		project: projects,
		passWithNoTests: true,
		...options,
	});
	await vitest.close();
	const errors = vitest.state.getUnhandledErrors().length;
	return { count: count(vitest), skipped: count(vitest, 'skipped'), failed: failedTests(vitest), errors };
}

/** Tests that drive the whole program share one machine with everything else: one that fails gets a second try, alone. */
async function runProgramTests(filters, build) {
	process.env.GANNET_DIST = join('dist', `test-${process.pid}`);
	build();
	const stopDisplay = await startDisplay();
	try {
		const first = await runTests(['program'], filters);
		const failed = [];
		for (const test of first.failed) {
			const pattern = test.name && `^${test.name.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replaceAll(' > ', ' ')}$`;
			const again = await runTests(['program'], [test.file], pattern ? { testNamePattern: pattern } : {});
			if (again.failed.length || again.errors) failed.push(test);
			else console.log(`unsteady: ${test.name || relative('.', test.file)}`);
		}
		return { ...first, failed, errors: first.failed.length ? 0 : first.errors };
	} finally {
		stopDisplay();
		rmSync(process.env.GANNET_DIST, { recursive: true, force: true });
	}
}

function isRunning(pid) {
	try {
		return process.kill(pid, 0);
	} catch ({ code }) {
		return code === 'EPERM'; // it is somebody else's
	}
}

/** Names the first folder of prepared libraries that no other run is using. They take time and room: each has 60 MB. */
function takeCache() {
	const folder = join('node_modules', '.vite');
	mkdirSync(folder, { recursive: true });
	for (let number = 1; ; number++) {
		const lock = join(folder, `tests-${number}.pid`);
		if (existsSync(lock) && !isRunning(Number(readFileSync(lock, 'utf8')))) rmSync(lock, { force: true });
		try {
			writeFileSync(lock, String(process.pid), { flag: 'wx' });
			process.on('exit', () => rmSync(lock, { force: true }));
			return `tests-${number}`;
		} catch (error) {
			if (error.code !== 'EEXIST') throw error;
		}
	}
}

export async function test(args, build) {
	const filters = args.map(path => relative('.', path).split(sep).join('/')).filter(Boolean);
	const missing = filters.filter(path => !existsSync(path));
	if (missing.length) {
		console.error(`There is no ${missing.join(', ')}. Name folders or files, such as packages/gannet-crud.`);
		return 1;
	}
	process.env.GANNET_TEST_CACHE = takeCache();
	const folders = filters.map(path => (/\.tsx?$/.test(path) ? path.replace(/\/[^/]*$/, '') : path));
	const [typed, linted] = await Promise.all([checkTypes(folders), lint(folders)]);
	let total = 0;
	let skipped = 0;
	let failures = 0;
	let errors = 0;
	const note = result => {
		total += result.count - result.skipped;
		skipped += result.skipped;
		failures += result.failed.length;
		errors += result.errors;
	};
	const files = filters.flatMap(findTests);
	const units = files.filter(path => !path.startsWith('test/'));
	if (!filters.length || units.length) note(await runTests(['node', 'page'], units));
	const programs = files.filter(path => path.startsWith('test/'));
	const hasPrograms = readdirSync('test').some(file => file.endsWith('.test.ts'));
	if (hasPrograms && (!filters.length || programs.length)) note(await runProgramTests(programs, build));
	// Whatever makes the run fail is told here: its beginning may be far up, or cut off.
	const unused = findUnusedPackages();
	if (unused.length) console.log(`No file imports these dependencies of package.json: ${unused.join(', ')}`);
	const lost = findLostNames();
	if (lost.length) console.log(`The guides mention what is gone: ${lost.join(', ')}`);
	if (errors) console.log(`errors outside of tests: ${errors}`);
	console.log(
		`types: ${typed ? 'ok' : 'FAILED'}, lint: ${linted ? 'ok' : 'FAILED (npx biome check --write FOLDER mends the format)'}`,
	);
	if (skipped) console.log(`${skipped} not run: they need another system, or a setting`);
	console.log(`${total - failures} passed, ${failures} failed`);
	return typed && linted && !unused.length && !lost.length && !errors && !failures ? 0 : 1;
}
