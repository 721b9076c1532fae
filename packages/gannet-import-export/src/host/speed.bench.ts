import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Benchmark } from '@gannet/gannet-bench';
import { analyzeCSVFields } from './csv-fields';

const megabytes = 40;

/** Rows as a shop exports them, with every kind of value. */
const row = (index: number) =>
	`${index},2026-01-${String(1 + (index % 28)).padStart(2, '0')},"Doe, ${index}",${index / 7},true,,Lisbon,/a/,5f0c1e2d3a4b5c6d7e8f9a0b\n`;

async function measure() {
	const folder = await mkdtemp(join(tmpdir(), 'gannet-bench-'));
	try {
		const path = join(folder, 'orders.csv');
		const rows = Array.from({ length: 10_000 }, (_, index) => row(index)).join('');
		const repetitions = Math.ceil((megabytes * 1e6) / rows.length);
		await writeFile(path, `number,date,customer,price,paid,note,city,pattern,_id\n${rows.repeat(repetitions)}`);
		const options = { signal: new AbortController().signal, onProgress() {} };
		const start = performance.now();
		await analyzeCSVFields(path, { delimiter: ',' }, options);
		return { ours: performance.now() - start, beside: (megabytes / 20) * 1000 };
	} finally {
		await rm(folder, { recursive: true });
	}
}

export default [
	{ name: `types of a CSV file of ${megabytes} MB (ms)`, against: '20 MB a second', aim: 1, run: measure },
] satisfies Benchmark[];
