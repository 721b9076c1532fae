import { opendir, stat, unlink } from 'node:fs/promises';
import { join } from 'node:path';
import { ObjectId } from '@gannet/bson';
import { type LogTarget, VeltoLogWriter } from '@gannet/veltodb-log-writer';
import { Heap } from './heap';
import { openLogFile } from './log-file';

export interface LogManagerOptions {
	directory: string;
	/** Older files are deleted. */
	retentionDays: number;
	/** How much all files together may hold, in units of 1024³ bytes. */
	retentionGB?: number;
	maxLogFileCount?: number;
	gzip: boolean;
	/** Stands before the id in the files' names. */
	prefix?: string;
	/** Told of a file that can't be deleted or measured. */
	onerror: (error: Error, path: string) => void;
	/** Told of a log file that can't be created, or not be written any more. */
	onwarn: (error: Error, path: string) => void;
}

interface LogFile {
	path: string;
	/** From the id in the name; the file system's own times change with copies and backups. */
	time: number;
	size: number;
}

const discard: LogTarget = { write: (_line, done) => done?.(), end: done => done?.() };

/** Owns a directory of log files: opens new ones and removes old ones. */
export class VeltoLogManager {
	readonly prefix: string;

	constructor(private readonly options: LogManagerOptions) {
		this.prefix = options.prefix ?? '';
		if (/\W/.test(this.prefix)) throw new Error('Prefix must only contain letters, numbers, and underscores');
	}

	/** A writer to a new file, or one that discards its lines when there can't be one. */
	async createLogWriter(): Promise<VeltoLogWriter> {
		const { directory, gzip, onwarn } = this.options;
		const logId = new ObjectId().toHexString();
		const path = join(directory, `${this.prefix}${logId}_log${gzip ? '.gz' : ''}`);
		try {
			const target = await openLogFile(path, gzip, error => onwarn(error, path));
			return new VeltoLogWriter(logId, path, target);
		} catch (error) {
			onwarn(error as Error, path);
			return new VeltoLogWriter(logId, null, discard);
		}
	}

	/** Deletes what is too old, too many or too large, oldest files first, and stops when its time is up. */
	async cleanupOldLogFiles(timeBudget = 5000, retries = 1): Promise<void> {
		const { directory, retentionDays, retentionGB, maxLogFileCount } = this.options;
		const start = Date.now();
		const isTimeUp = () => Date.now() - start > timeBudget;
		const maxCount = toLimit(maxLogFileCount);
		const maxSize = toLimit(retentionGB) * 1024 ** 3;
		const kept = new Heap<LogFile>(({ time }) => time);
		let totalSize = 0;
		const drop = async ({ path, size }: LogFile) => {
			await this.deleteFile(path);
			totalSize -= size;
		};

		const entries = await opendir(directory).catch(() => []);
		try {
			for await (const entry of entries) {
				if (isTimeUp()) break;
				const time = entry.isFile() ? this.#readTime(entry.name) : undefined;
				if (time === undefined) continue;
				const path = join(directory, entry.name);
				if (time < start - retentionDays * 86_400_000) {
					await this.deleteFile(path);
					continue;
				}
				const size = maxSize < Infinity ? await this.#measure(path) : 0;
				if (size === undefined) continue;
				totalSize += size;
				kept.push({ path, time, size });
				if (kept.size > maxCount) await drop(kept.pop());
			}
		} catch (error) {
			// A file that is gone already is no error: another copy of the program may clean up at the same time.
			if ((error as NodeJS.ErrnoException).code === 'ENOENT' && retries > 0) {
				return this.cleanupOldLogFiles(timeBudget - (Date.now() - start), retries - 1);
			}
		}
		while (totalSize > maxSize && !isTimeUp()) {
			const oldest = kept.pop();
			if (oldest.size > 0) await drop(oldest);
		}
	}

	async deleteFile(path: string): Promise<void> {
		await unlink(path).catch(error => {
			if (error.code !== 'ENOENT') this.options.onerror(error, path);
		});
	}

	#readTime(name: string): number | undefined {
		const match = new RegExp(`^${this.prefix}([0-9a-f]{24})_log(?:\\.gz)?$`, 'i').exec(name);
		return match ? new ObjectId(match[1]).getTimestamp().getTime() : undefined;
	}

	async #measure(path: string): Promise<number | undefined> {
		try {
			return (await stat(path)).size;
		} catch (error) {
			this.options.onerror(error as Error, path);
		}
	}
}

const toLimit = (value?: number) => value || Number.POSITIVE_INFINITY;
