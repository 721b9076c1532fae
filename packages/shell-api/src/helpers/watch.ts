import type { Document } from '@gannet/bson';
import type { DriverChangeStream } from '@gannet/shell-service-provider';
import { ChangeStreamCursor } from '../change-stream-cursor';
import type { Velto } from '../velto';

interface Watching {
	velto: Velto;
	/** What is watched, as users know it. */
	name: string;
	/** What `watch` was called with: a pipeline and options, or options alone. */
	args: [pipeline: Document[] | Document, options: Document];
	announce(args: { pipeline: Document[]; options: Document }): void;
	open(pipeline: Document[], options: Document): Promise<DriverChangeStream> | DriverChangeStream;
}

/** What `watch` of a connection, a database and a collection have in common. */
export async function watch({ velto, name, args, announce, open }: Watching): Promise<ChangeStreamCursor> {
	const [first, second] = args;
	const [pipeline, options] = Array.isArray(first) ? [first, second ?? {}] : [[], first ?? {}];
	announce({ pipeline, options });
	const stream = await open(pipeline, options);
	const { resumeAfter, startAfter, startAtOperationTime } = options;
	if (!resumeAfter && !startAfter && !startAtOperationTime) await stream.ready();
	const cursor = new ChangeStreamCursor(stream, name, velto);
	velto._instanceState.currentCursor = cursor;
	return cursor;
}
