import { type Benchmark, compare } from '@gannet/gannet-bench';
import { mergeFields, type SeenField } from './fields';

const names = Array.from({ length: 10_000 }, (_, index) => `field${index}`);
const seen: SeenField[] = names.map(name => ({ name, path: [name], type: 'String', types: [{ name: 'String' }] }));
const known = mergeFields(new Map(), seen);

export default [
	{
		name: 'field store: fields of a document among 10,000 known ones',
		against: 'a map of their names',
		aim: 10,
		run: () =>
			compare(
				() => mergeFields(known, seen),
				() => new Map(names.map(name => [name, name])),
			),
	},
] satisfies Benchmark[];
