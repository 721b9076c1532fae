import { type Document, UUID } from '@gannet/bson';

/** What a server keeps for a client between commands. Made anew by its first use, and dropped when it is idle too long. */
export class ServerSession {
	/** In the form in which commands carry it. */
	readonly id = { id: new UUID() };
	lastUse = performance.now();
	/** Tells the server a repeated write from a new one. */
	txnNumber = 0;
	/** After a failure nobody knows what the server still does for it. */
	isDirty = false;

	/** Whether the server may drop it within a minute. */
	expires(timeoutMinutes: number): boolean {
		return performance.now() - this.lastUse > (timeoutMinutes - 1) * 60_000;
	}
}

/** Ended sessions are used again: each is known to the server for half an hour. */
export class ServerSessionPool {
	/** The one used last stands at the end. */
	private readonly sessions: ServerSession[] = [];

	constructor(private readonly timeoutMinutes: () => number | null) {}

	acquire(): ServerSession {
		for (let session = this.sessions.pop(); session; session = this.sessions.pop()) {
			if (!session.expires(this.timeoutMinutes() ?? 0)) return session;
		}
		return new ServerSession();
	}

	release(session: ServerSession): void {
		if (!session.isDirty && !session.expires(this.timeoutMinutes() ?? 0)) this.sessions.push(session);
	}

	/** Empties the pool and gives commands that tell the server so. */
	drain(): Document[] {
		const commands: Document[] = [];
		while (this.sessions.length) {
			commands.push({ endSessions: this.sessions.splice(0, 10_000).map(({ id }) => id) });
		}
		return commands;
	}
}
