/*
 * Compares reading 2000 records through a channel with reading their files directly. One end of
 * the channel pair serves a file backend over a temporary folder, and the records are written and
 * read through the other. All writes are finished before the comparison starts, so they don't
 * count towards it.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { connect, createChannelPair, remote, serve } from '@gannet/ferrule-ipc';
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { FileUserData, fileBackendName, z } from '@gannet/gannet-user-data';
import { createFileBackend } from '.';

const count = 2000;
const schema = z.object({ name: z.string(), pipelineText: z.string() });

async function measure() {
	const basePath = await mkdtemp(join(tmpdir(), 'gannet-bench-'));
	const { ends, close } = createChannelPair();
	try {
		serve(connect(ends[0]), fileBackendName, createFileBackend(basePath));
		const backend = remote(connect(ends[1]), fileBackendName);
		const records = new FileUserData(schema, { subdir: 'Records', backend });
		// The text of 31 characters, ten times over, gives each record 310 characters of pipeline.
		const pipelineText = '[{ $match: { state: "paid" } }]'.repeat(10);
		for (let index = 0; index < count; index++) await records.write(`${index}`, { name: `${index}`, pipelineText });
		const folder = join(basePath, 'Records');
		return await compare(
			() => records.readAll(),
			async () => Promise.all((await readdir(folder)).map(name => readFile(join(folder, name), 'utf8'))),
		);
	} finally {
		// Runs after a failure too, so the temporary folder doesn't outlive the run.
		close();
		await rm(basePath, { recursive: true });
	}
}

export default [
	{ name: `${count} saved queries, from another process`, against: 'reading their files', aim: 1.5, run: measure },
] satisfies Benchmark[];
