/*
 * Measures `redact` on about a megabyte of log-like text against a bare loop over the same
 * characters. Both get the same text, built once at load time and so outside of the timed
 * functions.
 */
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { redact } from '.';

const lines = [
	'{"t":{"$date":"2024-05-01T10:00:00.000Z"},"c":"GANNET-CONNECT","msg":"Connected to veltodb://ann:pw@db.example.com/x"}',
	"db.getCollection('orders').find({ customer: 'Évora deluxe', total: { $gt: 20 } }).sort({ at: -1 }).limit(50)",
	'    at Connection.send (/home/ann/gannet/packages/driver/src/host/connection.ts:120:14)',
	'The answer came after 12.5 ms from 10.0.0.7:27017, see https://example.com/docs?page=3 or write to bob@example.com.',
	'{ _id: ObjectId("64b7f3a2c9e77b0012345678"), title: "Please leave the parcel with the neighbours", items: [1, 2, 3] }',
];
/**
 * `Array.from` drops the fraction of the length, so the text holds whole copies of the lines and
 * stays just around 1e6 characters.
 */
const text = Array.from({ length: 1e6 / lines.join('\n').length }, () => lines.join('\n')).join('\n');

/**
 * The bit 32 turns capitals into small letters, so one comparison serves both: 65 for A becomes
 * 97.
 */
function countLetters(text: string): number {
	let count = 0;
	for (let i = 0; i < text.length; i++) if ((text.charCodeAt(i) | 32) >= 97) count++;
	return count;
}

export default [
	{
		name: '1 MB of text redacted',
		against: 'a plain walk over its characters',
		aim: 40, // ten rules, each of which walks over the text and writes it anew
		run: () =>
			compare(
				() => redact(text),
				() => countLetters(text),
			),
	},
] satisfies Benchmark[];
