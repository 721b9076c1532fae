import type { ServerStatus } from '@gannet/data-service-types';
import { StateStore } from '@gannet/gannet-app-registry/page';
import round from 'lodash/round';
import type { ServerStatsStore } from './server-stats-store';
import { Timeline, xLength } from './timeline';

interface DataSet {
	/** The name of the line. */
	line: string;
	/** Its values, the oldest first. */
	count: readonly number[];
}

/** What a chart draws. Each answer of the server makes a new one. */
export interface ChartData {
	dataSets: readonly DataSet[];
	/** The times of the points. */
	localTime: readonly Date[];
	/** Which of the points are gaps, to be left undrawn. */
	skip: readonly boolean[];
	yDomain: readonly [number, number];
	/** How many seconds the chart is wide. */
	xLength: number;
	labels: { title: string; yAxis: string };
	/** A line with a scale of its own. */
	secondScale?: DataSet & { currentMax: number; units: string };
	paused: boolean;
}

type Figures = Readonly<Record<string, number | undefined>>;

interface ChartDefinition {
	labels: ChartData['labels'];
	/** The lines in their order. */
	lines: readonly string[];
	/** Gives the figure of each line, or nothing when the server doesn't tell. */
	read(status: ServerStatus): Figures | undefined;
	/** The chart counts in thousands of what the server counts. */
	isInThousands?: boolean;
	/** The figures only grow: the chart shows by how much. */
	isDelta?: boolean;
	secondScale?: { line: string; units: string; read(status: ServerStatus): number };
}

const definitions = {
	opCounters: {
		labels: { title: 'operations', yAxis: 'ops' },
		lines: ['insert', 'query', 'update', 'delete', 'command', 'getmore'],
		read: ({ opcounters }) => opcounters,
		isDelta: true,
	},
	globalLock: {
		labels: { title: 'read & write', yAxis: '' },
		lines: ['aReads', 'aWrites', 'qReads', 'qWrites'],
		read: ({ globalLock }) =>
			globalLock && {
				aReads: globalLock.activeClients.readers,
				aWrites: globalLock.activeClients.writers,
				qReads: globalLock.currentQueue.readers,
				qWrites: globalLock.currentQueue.writers,
			},
	},
	network: {
		labels: { title: 'network', yAxis: 'KB' },
		lines: ['bytesIn', 'bytesOut'],
		read: ({ network }) => network,
		isInThousands: true,
		isDelta: true,
		secondScale: { line: 'connections', units: 'conn', read: ({ connections }) => connections?.current ?? 0 },
	},
	memory: {
		labels: { title: 'memory', yAxis: 'GB' },
		lines: ['virtual', 'resident', 'mapped'],
		read: ({ mem }) => mem,
		isInThousands: true,
	},
} satisfies Record<string, ChartDefinition>;

const maxOf = (sets: readonly DataSet[]) => Math.max(1, ...sets.flatMap(({ count }) => count));

/** The last minute of some figures of the server. */
export class ChartStore extends StateStore<ChartData> {
	readonly #definition: ChartDefinition;
	readonly #timeline = new Timeline<{ figures: Figures; second: number }>();
	/** Those that the server has always told so far. */
	#lines: readonly string[];
	/** The previous answer. The first one of a server only begins the count. */
	#previous: { figures: Figures; host: string | undefined } | undefined;

	constructor(serverStats: Pick<ServerStatsStore, 'replied'>, definition: ChartDefinition) {
		super(describe(definition, definition.lines, [], false));
		this.#definition = definition;
		this.#lines = definition.lines;
		serverStats.replied.listen((reply, isPaused) => this.#add(reply, isPaused));
	}

	#add(reply: ServerStatus, isPaused: boolean) {
		const { read, isInThousands, isDelta, secondScale } = this.#definition;
		const told = read(reply);
		const { host, localTime } = reply;
		const time = localTime?.getTime();
		if (!told || time === undefined || this.#timeline.isTooClose(time)) return;
		this.#lines = this.#lines.filter(line => told[line] !== undefined);
		// The largest figures come as 64-bit integers, which can't be rounded.
		const toFigure = (line: string) => round(Number(told[line]) / (isInThousands ? 1000 : 1), 2);
		const figures = Object.fromEntries(this.#lines.map(line => [line, toFigure(line)]));
		const previous = this.#previous;
		this.#previous = { figures, host };
		if (previous?.host !== host || !previous) return;

		// A server that was started again counts from 0.
		const getValue = (line: string) =>
			isDelta ? Math.max(0, round(figures[line] - (previous.figures[line] ?? 0), 2)) : figures[line];
		const values = Object.fromEntries(this.#lines.map(line => [line, getValue(line)]));
		this.#timeline.add(time, { figures: values, second: secondScale?.read(reply) ?? 0 }, isPaused);
		this.setState(describe(this.#definition, this.#lines, this.#timeline.shown, isPaused));
	}
}

function describe(
	{ labels, secondScale }: ChartDefinition,
	lines: readonly string[],
	points: Timeline<{ figures: Figures; second: number }>['shown'],
	paused: boolean,
): ChartData {
	const dataSets = lines.map(line => ({ line, count: points.map(({ values }) => values.figures[line] ?? 0) }));
	const second = secondScale && { line: secondScale.line, count: points.map(({ values }) => values.second) };
	return {
		dataSets,
		localTime: points.map(({ time }) => new Date(time)),
		skip: points.map(({ isGap }) => isGap),
		yDomain: [0, maxOf(dataSets)],
		xLength,
		labels,
		secondScale: second && { ...second, currentMax: maxOf([second]), units: secondScale.units },
		paused,
	};
}

/** The four charts, from top to bottom. */
export const createChartStores = (serverStats: Pick<ServerStatsStore, 'replied'>) => ({
	OpCountersChartStore: new ChartStore(serverStats, definitions.opCounters),
	GlobalLockChartStore: new ChartStore(serverStats, definitions.globalLock),
	NetworkChartStore: new ChartStore(serverStats, definitions.network),
	MemoryChartStore: new ChartStore(serverStats, definitions.memory),
});
