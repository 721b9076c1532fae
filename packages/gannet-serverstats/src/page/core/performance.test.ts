/*
 * Checks the stores of the performance page against a fake data service. A test changes the
 * figures in `server`, moves the faked clock and asks, then reads what the stores have made of the
 * answers. The first answer only begins the counts, which is why most tests poll once before they
 * let time pass. The last test runs startPolls instead, with faked timers and frames that it draws
 * by hand.
 */
import { Long } from '@gannet/bson';
import { FakeDataService, type ServerStatus } from '@gannet/data-service-types';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { VeltoDBInstance } from '@gannet/instance-model';
import range from 'lodash/range';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPerformance } from './performance';
import { startPolls } from './polls';

// Only the clocks are faked. setTimeout stays real, because poll() waits for it.
beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2027, 0, 1, 10), toFake: ['Date', 'performance'] }));
afterEach(() => void vi.useRealTimers());

/**
 * Seconds since the start of the test, negative once the clock is set back behind it.
 */
const seconds = (date: Date) => (date.getTime() - Date.UTC(2027, 0, 1, 10)) / 1000;

/** A page whose server has these figures, and its answer to the next question. */
function createPage(cores: number | undefined = 4, isCluster = false) {
	const dataService = new FakeDataService();
	if (isCluster) dataService.changeTopology('Sharded', ['Veltos']);
	const server = {
		status: { opcounters: { insert: 0 }, mem: { resident: 1500, virtual: 3000 } } as ServerStatus,
		host: 'a',
		totals: {} as Record<string, object | string>,
		inprog: [] as object[],
		killed: [] as unknown[],
	};
	dataService.answers.serverStatus = async () => ({ localTime: new Date(), ...server.status });
	dataService.answers.top = async () => ({ totals: server.totals, host: server.host });
	dataService.answers.currentOp = async () => ({ inprog: server.inprog });
	dataService.answers.killOp = async id => server.killed.push(id) as never;
	const host = { cpu_cores: cores };
	const instance = new VeltoDBInstance({ preferences: new ReadOnlyPreferenceAccess(), host });
	const page = createPerformance({ dataService, instance });
	const { performanceActions: actions, chartStores } = page;
	const poll = async () => {
		actions.serverStatus();
		actions.top();
		actions.currentOp();
		// A real timeout fires after the pending promise callbacks, so the stores have taken in
		// the answers before a test looks at them.
		await new Promise(resolve => setTimeout(resolve));
	};
	return {
		...page,
		dataService,
		server,
		actions,
		poll,
		/** Lets time pass, in milliseconds, and asks. */
		async pass(time = 1000) {
			vi.advanceTimersByTime(time);
			await poll();
		},
		/** The inserts that the chart shows, with their seconds; null for a gap. */
		getInserts() {
			const { dataSets, localTime, skip } = chartStores.OpCountersChartStore.state;
			// The first line is `insert` as long as every answer has told it: a line that one
			// answer leaves out is dropped for good.
			return localTime.map((time, index) => [seconds(time), skip[index] ? null : dataSets[0].count[index]]);
		},
	};
}

test('a chart shows the last minute, with gaps where nothing was heard', async () => {
	const { server, poll, pass, getInserts, chartStores } = createPage();
	const insertAndPass = async (insert: number, time?: number) => {
		server.status = { ...server.status, opcounters: { insert } };
		await pass(time);
	};
	await poll();
	expect(getInserts()).toEqual([]);
	await insertAndPass(500);
	await insertAndPass(700, 400); // too close
	await insertAndPass(900, 600);
	await insertAndPass(10); // the server was started again
	await insertAndPass(15, 2000);
	await insertAndPass(18, 3500);
	// Each value is the growth since the last answer that counted: 900 - 500 = 400, as the 700 was
	// ignored, and 10 - 900 gives 0 rather than a negative number. Two seconds of silence leave no
	// gap, 3.5 seconds do.
	expect(getInserts()).toEqual([
		[1, 500],
		[2, 400],
		[3, 0],
		[5, 5],
		[7.5, null],
		[8.5, 3],
	]);
	expect(chartStores.OpCountersChartStore.state.yDomain).toEqual([0, 500]);

	for (const _ of range(60)) await pass();
	// These 60 answers came at 9.5 to 68.5 seconds. The point at 8.5 is a full minute older than
	// the newest and has dropped out. With only zeros left, the axis still reaches up to 1.
	expect(getInserts()).toEqual(range(9, 69).map(second => [second + 0.5, 0]));
	expect(chartStores.OpCountersChartStore.state.yDomain).toEqual([0, 1]);
	// It doesn't tell how much memory is mapped.
	const [virtual, resident, ...others] = chartStores.MemoryChartStore.state.dataSets;
	expect([virtual.line, resident.line, resident.count[0], others]).toEqual(['virtual', 'resident', 1.5, []]);
});

test('the count begins anew at another server, and when the clock was set back', async () => {
	const { server, poll, pass, getInserts } = createPage();
	const answer = async (host: string, insert: number | Long) => {
		server.status = { host, opcounters: { insert: insert as number } };
		await pass();
	};
	await poll();
	// The answer before this one named no host, so this one only begins the count for `a`, as
	// 8,000,000 does for `b`. That leaves points at 2 and 4 seconds.
	await answer('a', 0);
	await answer('a', 20);
	await answer('b', 8_000_000);
	await answer('b', 8_000_003);
	expect(getInserts()).toEqual([
		[2, 20],
		[4, 3],
	]);
	await answer('b', Long.fromString('9007199254740993000'));
	// An hour back, the next answer comes at -3600 + 1 = -3599 seconds, and the points from before
	// are dropped. The same 64-bit figure twice is a growth of 0.
	vi.setSystemTime(Date.UTC(2027, 0, 1, 9));
	await answer('b', Long.fromString('9007199254740993000'));
	await answer('b', 5);
	expect(getInserts()).toEqual([
		[-3599, 0],
		[-3598, 0],
	]);
});

test('traffic is counted in rounded kilobytes, connections on a scale of their own', async () => {
	const { server, poll, pass, chartStores } = createPage();
	server.status = { network: { bytesIn: 1_234_567, bytesOut: 0 }, connections: { current: 7 } };
	await poll();
	server.status = { network: { bytesIn: 1_334_567, bytesOut: 1005 }, connections: { current: 9 } };
	await pass();
	// The bytes become 1234.57 and 1334.57 KB, a growth of 100. The 1005 bytes are 1.005 KB,
	// rounded up to 1.01. Connections are shown as they are, so 9 and not 2.
	expect(chartStores.NetworkChartStore.state).toMatchObject({
		dataSets: [{ count: [100] }, { count: [1.01] }],
		yDomain: [0, 100],
		secondScale: { line: 'connections', count: [9], currentMax: 9 },
	});
	// An answer without `opcounters` adds no point at all, not even a 0.
	expect(chartStores.OpCountersChartStore.state.localTime).toEqual([]);
});

test('a pause keeps charts and lists as they are, and then both go on with the newest', async () => {
	const { server, actions, poll, pass, getInserts, currentOpStore } = createPage();
	const getOperation = () => currentOpStore.state.list[0]?.opid;
	await poll();
	for (const opid of range(1, 6)) {
		// The same action pauses here and goes on after the loop. Answers are still collected in
		// between, so the chart has all 6 points in the end.
		if (opid === 3) actions.pause();
		server.inprog = [{ opid, ns: 'shop.orders' }];
		await pass();
		expect(getOperation()).toBe(Math.min(opid, 2));
		expect(getInserts()).toHaveLength(Math.min(opid, 2));
	}
	actions.pause();
	await pass();
	expect(getInserts()).toHaveLength(6);
	expect(getOperation()).toBe(5);
});

test('pointing at a moment shows its lists and its time, also while time goes on', async () => {
	const { server, poll, pass, hoverStore, currentOpStore, topStore } = createPage();
	await poll();
	for (const second of range(1, 61)) {
		server.inprog = [{ opid: second, ns: 'shop.orders' }];
		// The total grows with the square of the second, so each second adds more than the one
		// before: 59 * 40,000 at second 30, but 119 * 40,000 at second 60.
		server.totals = { 'shop.orders': timesOf(second * 40_000 * second, 0, 0) };
		await pass();
	}
	const getMoment = () => [hoverStore.state.time?.getSeconds(), currentOpStore.state.list[0].opid];
	const [{ loadPercent: newest }] = topStore.state.list;
	// The chart reaches from 0 to 60 seconds, so its middle is second 30. One answer later it
	// begins at 1, and the same position means 31.
	hoverStore.moveTo(0.5);
	expect(getMoment()).toEqual([30, 30]);
	expect(topStore.state.list[0].loadPercent).toBeLessThan(newest as number);
	await pass();
	expect(getMoment()).toEqual([31, 31]);
	// The left edge is at 61 - 60 = 1, but the point of that second has just dropped out, so the
	// oldest one is at 2.
	hoverStore.moveTo(0);
	expect(getMoment()).toEqual([2, 2]);
	hoverStore.moveTo(null);
	// The newest point is at 61 seconds, which a clock reads as 1. The operation is still 60, the
	// last one that the loop set.
	expect(getMoment()).toEqual([1, 60]);
});

const timesOf = (total: number, read: number, write: number) => ({
	total: { time: total },
	readLock: { time: read },
	writeLock: { time: write },
});

test('the load of a collection is its share of the time that has passed', async () => {
	const { server, poll, pass, topStore } = createPage();
	const idle = { 'shop.idle': timesOf(7, 7, 0), 'admin.users': timesOf(9e9, 0, 0), note: 'all times in microseconds' };
	server.totals = { ...idle, 'shop.orders': timesOf(1000, 0, 1000) };
	await poll();
	server.totals = { ...idle, 'shop.orders': timesOf(4_001_000, 1_000_000, 3_001_000), 'shop.hidden': {} };
	expect(topStore.completeness.state.topUnableToRetrieveSomeCollections).toBe(false);
	await pass(2000);
	// 4,000,000 microseconds of work in 2 seconds on 4 processors are 4 / (2 * 4) = 50 percent.
	// Reading took 1,000,000 of them and writing 3,000,000, hence 25 and 75.
	expect(topStore.state.list).toEqual([
		{ collectionName: 'shop.orders', loadPercent: 50, loadPercentRead: 25, loadPercentWrite: 75 },
		{ collectionName: 'shop.idle', loadPercent: 0, loadPercentRead: 0, loadPercentWrite: 0 },
	]);
	expect(topStore.completeness.state.topUnableToRetrieveSomeCollections).toBe(true);
	await pass();
	expect(topStore.state.list[0].loadPercent).toBe(0);

	server.host = 'b'; // an election
	// Compared with the 4,001,000 of `a` this would be an enormous load, but another host begins
	// anew.
	server.totals = { 'shop.orders': timesOf(9e9, 0, 0) };
	await pass();
	expect(topStore.state.list[0].loadPercent).toBe(0);
});

test('without a number of processors there is no load, but an order', async () => {
	// The 0 gets through, since a default parameter only replaces undefined.
	const { server, poll, pass, topStore } = createPage(0);
	await poll();
	server.totals = { 'shop.b': timesOf(1, 0, 0), 'shop.a': timesOf(9000, 0, 0) };
	await pass();
	expect(topStore.state.list).toMatchObject([{ collectionName: 'shop.a', loadPercent: null }, {}]);
});

test('operations of the users are listed, the longest first', async () => {
	const { server, poll, pass, currentOpStore } = createPage();
	await poll();
	server.inprog = [
		{ opid: 1, ns: 'shop.orders', op: 'query', active: true, waitingForLock: false, microsecs_running: 12_500 },
		{ opid: 2, ns: 'admin.$cmd.aggregate', microsecs_running: 9e9 },
		{ opid: 3 },
		{ opid: 4, ns: 'shop.orders', microsecs_running: 1_234_567 },
	];
	await pass();
	const { list } = currentOpStore.state;
	// Operation 2 runs longest, but its namespace is a special one and is filtered out. Operation
	// 3 has no namespace and is kept, with 0 for the time that it doesn't tell.
	expect(list.map(({ opid, ms_running }) => [opid, ms_running])).toEqual([
		[4, 1234.57],
		[1, 12.5],
		[3, 0],
	]);
	expect(list[1]).toMatchObject({ active: 'true', waitingForLock: 'false' });

	const operation = { opid: 1, host: 'a', ms_running: 5 };
	server.inprog = [{ opid: 1, host: 'b' }];
	await pass();
	expect([currentOpStore.isRunning(operation), currentOpStore.isRunning({ ...operation, host: 'b' })]).toEqual([
		false,
		true,
	]);
});

test('when the server gets stuck, the list from before says that it waits', async () => {
	const { dataService, server, poll, pass, currentOpStore } = createPage();
	const { currentOp } = dataService.answers;
	server.inprog = [{ opid: 1, ns: 'shop.orders' }];
	await poll();
	await pass();
	dataService.answers.currentOp = () => new Promise(() => {});
	// The question that hangs is asked at second 2. At 5 it has waited for 3 seconds, and from
	// then on the old list is recorded again as loading.
	for (const isLoading of [false, false, false, true, true]) {
		await pass();
		expect(currentOpStore.state).toMatchObject({ isLoading, list: [{ opid: 1 }] });
	}
	dataService.answers.currentOp = currentOp;
	server.inprog = [];
	// This poll first records the old list as loading once more, so the answer at the same moment
	// is too close to be taken. The next poll brings the empty list.
	await pass(1500);
	await pass();
	expect(currentOpStore.state).toMatchObject({ isLoading: false, list: [] });
});

test('of a cluster nobody knows which collections are hot', () => {
	const { topStore } = createPage(4, true);
	expect(topStore.state).toMatchObject({ isLoading: false, error: expect.any(Error) });
});

test('an operation is killed on the server of its own page, and a refusal stays in sight', async () => {
	const [one, other] = [createPage(), createPage()];
	one.actions.killOp(5);
	await expect.poll(() => one.server.killed).toEqual([5]);
	expect(other.server.killed).toEqual([]);

	one.dataService.answers.killOp = async () => {
		throw new Error('not authorized');
	};
	one.actions.killOp(6);
	await expect.poll(() => one.performanceErrorStore.state.currentOp?.message).toBe('not authorized');
	// This poll of `currentOp` works, but answerPolls reports a success only after a failed poll
	// of its own, so it doesn't wipe out the refusal.
	await one.pass();
	expect(one.performanceErrorStore.state.currentOp?.message).toBe('not authorized');
});

test('a command that fails is asked less often, while the others go on, and its message goes when it works again', async () => {
	const { dataService, server, poll, pass, currentOpStore, topStore, performanceErrorStore, getInserts, hoverStore } =
		createPage();
	const { top } = dataService.answers;
	const asked: number[] = [];
	let isRefused = false;
	dataService.answers.top = async () => {
		asked.push(seconds(new Date()));
		if (isRefused) throw new Error('not authorized');
		return (await top?.()) ?? {};
	};
	server.totals = { 'shop.orders': timesOf(1, 0, 0) };
	await poll();
	for (const second of range(1, 30)) {
		isRefused = second > 2 && second < 12;
		server.inprog = [{ opid: second, ns: 'shop.orders' }];
		await pass();
		expect(currentOpStore.state.list[0].opid).toBe(second);
		// The failure at 3 is followed by a rest of 2 seconds, that at 5 by 4 and that at 9 by 8.
		// The server would answer from 12 on, but isn't asked before 17.
		expect(topStore.state.error?.message).toBe(second > 2 && second < 17 ? 'not authorized' : undefined);
		expect(performanceErrorStore.state.top?.message).toBe(topStore.state.error?.message);
	}
	expect(asked).toEqual([0, 1, 2, 3, 5, 9, ...range(17, 30)]);
	expect(getInserts()).toHaveLength(29);
	// 27 seconds before the newest point at 29 is second 2, just before the first refusal.
	hoverStore.moveTo(1 - 27 / 60);
	expect([topStore.state.list.length, currentOpStore.state.list[0].opid]).toEqual([1, 2]);
});

test('polls keep their times and wait for a window that is drawn', async () => {
	// Now setTimeout is faked too, to step through the timer of startPolls. The helper poll()
	// would wait forever here.
	vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
	let drawn: (() => void) | undefined;
	vi.stubGlobal('requestAnimationFrame', (callback: () => void) => (drawn = callback));
	const { actions } = createPage();
	const times: number[] = [];
	const start = performance.now();
	actions.top.listen(() => times.push(performance.now() - start));
	const passAndDraw = (time: number) => {
		vi.advanceTimersByTime(time);
		drawn?.();
		drawn = undefined;
	};
	const stop = startPolls(actions);
	// The timer of 1000 is drawn at 1010, yet the next poll is due at 2000, not 2010. The one of
	// 3000 is drawn only at 7500: it polls once for all that time, and the next is due at 8000.
	for (const time of [999, 11, 990, 5500, 499, 1]) passAndDraw(time);
	expect(times).toEqual([1010, 2000, 7500, 8000]);
	stop();
	passAndDraw(5000);
	expect(times).toHaveLength(4);
	vi.unstubAllGlobals();
});
