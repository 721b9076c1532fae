// Runs the benchmarks of one built file and reports them to the process that started it.
import { pathToFileURL } from 'node:url';

const [file, word] = process.argv.slice(2);
const { default: benchmarks } = await import(pathToFileURL(file).href);
for (const { run, ...benchmark } of benchmarks) {
	if (!benchmark.name.includes(word)) continue;
	process.send({ starts: benchmark.name, timeLimit: benchmark.timeLimit });
	globalThis.gc?.();
	try {
		process.send({ ...benchmark, ...(await run()) });
	} catch (error) {
		process.send({ ...benchmark, error: String(error?.stack ?? error) });
	}
}
process.disconnect();
