/** What a server writes down of itself: a JSON text for each event. */
export class ServerLog {
	/** The last ones, as many as a server gives out. */
	readonly lines: string[] = [];
	readonly warnings: string[] = [];
	written = 0;

	constructor(readonly now: () => Date) {}

	write(component: string, msg: string, attr: Record<string, unknown> = {}, severity: 'I' | 'W' = 'I') {
		const t = { $date: this.now().toISOString() };
		const line = JSON.stringify({ t, s: severity, c: component, id: ++this.written, ctx: 'main', msg, attr });
		this.lines.push(line);
		if (severity === 'W') this.warnings.push(line);
		if (this.lines.length > 1024) this.lines.shift();
	}
}
