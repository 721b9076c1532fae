import { Decimal128, Long, ObjectId } from '@gannet/bson';
import { plainText } from '@gannet/bson-type-checker';
import { isPlainRecord } from '@gannet/gannet-utils';
import { matchesDistinctValue, valueInQueryRange } from '@gannet/veltodb-query-parser';
import type { AnalyzedType } from '@gannet/veltodb-schema';
import { ticks } from 'd3-array';
import uniq from 'lodash/uniq';

/** What a filter asks for to find the values of a bar. */
export type Choice =
	| { value: unknown }
	/** From `min` up to, but without, `max`. A side without a bound is open. */
	| { min?: unknown; max?: unknown };

/** One value of a field, or the numbers of a range, with how often the sample has it. */
export interface Bar {
	label: string;
	count: number;
	/** Missing where the bar knows only the beginning of a text, which no filter finds. */
	choice?: Choice;
	/** Where a range lies. The first one also holds what is below its start, down to the lowest number. */
	range?: { start: number; end: number; lowest?: number };
}

export type Coverage = 'yes' | 'partial' | 'no';

const rangeOperators = ['$gte', '$gt', '$lte', '$lt', '$exists', '$eq'];

/** How much of a bar the condition for its field selects. */
export function getCoverage(condition: unknown, { choice, range }: Bar): Coverage {
	if (!choice) return 'no';
	const isRange = isPlainRecord(condition) && rangeOperators.some(name => Object.hasOwn(condition, name));
	if (range) {
		if (!isRange && isPlainRecord(condition)) return 'no';
		const { start, end, lowest = start } = range;
		const coverage = valueInQueryRange(condition, { value: start, dx: end - start });
		if (lowest === start) return coverage;
		const below = valueInQueryRange(condition, { value: lowest, dx: start - lowest });
		return below === coverage ? coverage : 'partial';
	}
	const { value } = choice as { value: unknown };
	if (!isRange) return matchesDistinctValue(condition, value) ? 'yes' : 'no';
	const isTime = value instanceof Date || value instanceof ObjectId;
	return valueInQueryRange(condition, { value: isTime ? value : toComparable(value) });
}

/** From 2^53 on, only a bigint tells a 64-bit number from its neighbours. */
const toComparable = (value: unknown): number | bigint => (value instanceof Long ? value.value : Number(value));

/** NaN comes first, as on servers. */
function compareNumbers(a: unknown, b: unknown): number {
	const [first, second] = [toComparable(a), toComparable(b)];
	return Number(first > second) - Number(first < second) || Number(Number.isNaN(second)) - Number(Number.isNaN(first));
}

export const countAll = (bars: readonly Bar[]) => bars.reduce((sum, { count }) => sum + count, 0);

/** One bar for each key, in the order in which the keys first occur. */
function countBy(
	values: readonly unknown[],
	keyOf: (value: unknown) => string,
	toBar: (value: unknown) => Omit<Bar, 'count'>,
) {
	const bars = new Map<string, Bar>();
	for (const value of values) {
		const key = keyOf(value);
		const bar = bars.get(key);
		if (bar) bar.count++;
		else bars.set(key, { ...toBar(value), count: 1 });
	}
	return [...bars.values()];
}

/** The most frequent text first. */
export const toTextBars = ({ frequentTexts = [] }: AnalyzedType): Bar[] =>
	frequentTexts.map(({ text, isCut, count }) =>
		isCut ? { label: `${text}…`, count } : { label: text, count, choice: { value: text } },
	);

export const countBooleans = ({ values = [] }: AnalyzedType): Bar[] =>
	[true, false].map(value => ({
		label: String(value),
		count: values.filter(item => item === value).length,
		choice: { value },
	}));

interface NumberBars {
	bars: Bar[];
	/** The smallest and the largest value of a histogram. */
	ends?: [min: string, max: string];
}

/** From so many different numbers on they are shown in ranges. */
const minDistinctForRanges = 20;

export function countNumbers({ values = [], unique = 0, bsonType }: AnalyzedType): NumberBars {
	if (unique >= minDistinctForRanges) {
		const finite = values.filter(value => Number.isFinite(Number(value))).sort(compareNumbers);
		// Very large numbers can be too close to each other to have that many edges between them.
		const edges = finite.length ? uniq(ticks(Number(finite[0]), Number(finite.at(-1)), minDistinctForRanges)) : [];
		if (edges.length > 1) {
			return {
				bars: countRanges(values.map(toComparable), edges, { lowest: Number(finite[0]), bsonType }),
				ends: [plainText(finite[0]), plainText(finite.at(-1))],
			};
		}
	}
	const bars = countBy(
		values,
		// A decimal can have the same value in several spellings.
		value => (value instanceof Long ? String(value) : String(Number(value))),
		value => ({ label: plainText(value), choice: { value } }),
	);
	const getValue = ({ choice }: Bar) => (choice as { value: unknown }).value;
	return { bars: bars.sort((a, b) => compareNumbers(getValue(a), getValue(b))) };
}

function countRanges(
	numbers: readonly (number | bigint)[],
	edges: readonly number[],
	{ lowest, bsonType }: { lowest: number; bsonType: string },
): Bar[] {
	const last = edges.length - 2;
	const toBound = (edge: number | undefined) => (edge === undefined ? undefined : toFieldType(edge, bsonType));
	const bars = edges.slice(0, -1).map((start, index): Bar => {
		const end = edges[index + 1];
		const isFirst = index === 0;
		const isLast = index === last;
		return {
			label: isFirst ? `< ${end}` : isLast ? `≥ ${start}` : `${start}-${end}`,
			count: 0,
			// The outer ranges also hold what lies beyond the edges.
			choice: { min: toBound(isFirst ? undefined : start), max: toBound(isLast ? undefined : end) },
			range: { start, end: isLast ? Number.POSITIVE_INFINITY : end, ...(isFirst && { lowest }) },
		};
	});
	for (const number of numbers) {
		if (Number.isNaN(Number(number))) continue;
		const next = edges.findIndex(edge => number < edge);
		bars[next < 0 ? last : Math.min(Math.max(next - 1, 0), last)].count++;
	}
	return bars;
}

function toFieldType(number: number, bsonType: string): unknown {
	if (bsonType === 'Long') return Long.fromNumber(number);
	return bsonType === 'Decimal128' ? Decimal128.fromString(String(number)) : number;
}

/** A moment that a value stands for. */
export interface Mark extends Bar {
	time: Date;
}

const timeOf = (value: unknown) => (value instanceof ObjectId ? value.getTimestamp() : (value as Date));

/** Date and time of day in UTC. */
const formatTime = (time: Date) => time.toISOString().replace('T', ' ').slice(0, -5);

/** The earliest first. */
export const toMarks = ({ values = [] }: AnalyzedType): Mark[] =>
	values
		.map(value => ({ value, time: timeOf(value) }))
		// Servers keep times that no date here can stand for.
		.filter(({ time }) => !Number.isNaN(time.getTime()))
		// Ids of one second follow each other by their other digits.
		.sort((a, b) => a.time.getTime() - b.time.getTime() || (String(a.value) < String(b.value) ? -1 : 1))
		.map(({ value, time }) => ({ label: formatTime(time), time, count: 1, choice: { value } }));

const weekdays = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];
const hours = Array.from({ length: 24 }, (_, hour) => `${hour}:00`);

const countTimes = (marks: readonly Mark[], labels: readonly string[], indexOf: (time: Date) => number) => {
	const bars = labels.map((label): Bar => ({ label, count: 0 }));
	for (const { time } of marks) bars[indexOf(time)].count++;
	return bars;
};

/** By the viewer's own clock. */
export const countWeekdays = (marks: readonly Mark[]) => countTimes(marks, weekdays, time => time.getDay());
export const countHours = (marks: readonly Mark[]) => countTimes(marks, hours, time => time.getHours());
