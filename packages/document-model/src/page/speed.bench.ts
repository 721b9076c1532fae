/*
 * Measures how long it takes to wrap documents for editing and ask for their visible elements,
 * against a plain walk over the same fields. Both go over the same documents, which are built once
 * on loading.
 */
import { Double, Int32, ObjectId } from '@gannet/bson';
import { type Benchmark, compare } from '@gannet/gannet-bench';
import { Document } from '../index';

const documents = Array.from({ length: 1000 }, (_, i) => {
	const fields: Record<string, unknown> = { _id: new ObjectId() };
	// With `_id` these make 100 fields, whose values take turns among five kinds.
	for (let k = 0; k < 99; k++)
		fields[`field${k}`] = [new Int32(i), new Double(k / 3), `text ${i}`, new Date(i), { a: 1 }][k % 5];
	return fields;
});

function walk() {
	let count = 0;
	for (const document of documents) for (const key of Object.keys(document)) if (key && document[key] !== null) count++;
	return count;
}

// None is kept: how long the memory's clean-up takes would tell more about the machine than about this code.
function wrap() {
	let count = 0;
	for (const document of documents) count += new Document(document).getVisibleElements().length;
	return count;
}

export default [
	{
		name: '1,000 documents of 100 fields wrapped for editing',
		against: 'a plain walk over the same fields',
		aim: 5,
		run: () => compare(wrap, walk),
	},
] satisfies Benchmark[];
