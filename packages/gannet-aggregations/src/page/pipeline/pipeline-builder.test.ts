/*
 * Tests PipelineBuilder, which keeps a pipeline both as text and as a list of stages and
 * translates between the two. Tables of short texts cover errors and stages that are commented
 * out, and a property test sends generated texts from one form to the other and back. What matters
 * most is that nothing the user wrote gets lost: comments, disabled stages and unfinished values.
 */
import { Double } from '@gannet/bson';
import fc from 'fast-check';
import { expect, onTestFinished, test, vi } from 'vitest';
import { PipelineBuilder } from './pipeline-builder';

/**
 * Writes each stage as one line, with 'no' before a disabled one. Runs of white space become one
 * space, so the tables needn't repeat line breaks.
 */
const describeStages = (source: string) =>
	new PipelineBuilder(source).stages.map(
		({ operator, value, disabled }) => `${disabled ? 'no ' : ''}${operator} ${value.replace(/\s+/g, ' ')}`,
	);

test.each([
	['', 0, []],
	['{}', undefined, ['Pipeline must be an array of aggregation stages']],
	['[{ $limit: 1 }, 1]', 16, ['Each element of the pipeline array must be an object']],
	['[{}]', 1, ['A pipeline stage specification object must contain exactly one field.']],
	['[{ $match: {}, $limit: 1 }]', 3, ['A pipeline stage specification object must contain exactly one field.']],
	['[{ match: {} }]', 3, ["Unrecognized pipeline stage name: 'match'"]],
	['[{ $match: { a: alert() } }, { $limit: 1 }]', 16, ['Stage value is invalid']],
	["[{ $match: { a: [1, { b: ObjectId('x') }] } }]", 25, ['Stage value is invalid']],
	['[{ a: 1 }, { b: 1 }]', 3, ["Unrecognized pipeline stage name: 'a'", "Unrecognized pipeline stage name: 'b'"]],
	['[\n{ $match: { }]', 15, ['Unexpected token (2:13)']],
])('%j is told to have its errors, the first at %s', (source, index, messages) => {
	const { syntaxErrors } = new PipelineBuilder(source);
	expect(syntaxErrors.map(({ message }) => message)).toEqual(messages);
	if (messages.length > 0) expect(syntaxErrors[0].index).toBe(index);
});

test('a text of comments is an empty pipeline, and keeps them', () => {
	const builder = new PipelineBuilder('/* first */\n// second');
	expect(builder).toMatchObject({ pipeline: [], syntaxErrors: [], stages: [] });
	builder.addStage().changeOperator('$limit');
	builder.stages[0].changeValue('1');
	// The comments had no stage to belong to, and stay in front of the array when the first one is
	// added.
	expect(builder.getPipelineStringFromStages()).toBe('/* first */\n// second\n[{ $limit: 1 }]');
	// A comment that isn't closed is an error, not an empty pipeline.
	expect(new PipelineBuilder('/* open').syntaxErrors).toHaveLength(1);
});

test('a pipeline means the time at which it is asked for', () => {
	vi.useFakeTimers({ toFake: ['Date'], now: 1 });
	onTestFinished(() => void vi.useRealTimers());
	const builder = new PipelineBuilder('[{ $match: { until: { $lt: new Date() } } }]');
	// The builder was made at time 1. A date evaluated then and kept would fail here, so both
	// getters have to evaluate new Date() when they are called.
	vi.setSystemTime(2);
	const expected = [{ $match: { until: { $lt: new Date(2) } } }];
	expect(builder.getPipelineFromStages()).toEqual(expected);
	expect(builder.getPipelineFromSource()).toEqual(expected);
});

// Words and halves of stages in comments must not become stages, nor may braces within strings,
// regular expressions or inner comments mislead the search.
test.each([
	['[ // { $match: { a: 1 } }\n]', ['no $match { a: 1 }']],
	['[{ $limit: 1 },\n// { $skip: 2 }\n]', ['$limit 1', 'no $skip 2']],
	['[\n// just words\n{ $limit: 1 }]', ['$limit 1']],
	[
		'[\n// {\n//   $match: {}\n// }, {\n//   $skip: 2\n// };\n{ $limit: 1 }]',
		['no $match {}', 'no $skip 2', '$limit 1'],
	],
	['[\n// { $match: {} }, {\n{ $limit: 1 }]', ['no $match {}', '$limit 1']],
	['[\n// { half of a stage\n// { $skip: 2 }\n{ $limit: 1 }]', ['no $skip 2', '$limit 1']],
	['[\n/*\n * { $match: {\n *  a: 1 } }\n */\n// { b: 1 }\n{ $limit: 1 }]', ['no $match { a: 1 }', '$limit 1']],
	[
		'[{ $match: { a: "}", /* { */ b: /}/ } }, /* { $facet: { a: [{ $limit: 1 }, { $skip: 1 }] } } */]',
		['$match { a: "}", /* { */ b: /}/ }', 'no $facet { a: [{ $limit: 1 }, { $skip: 1 }] }'],
	],
])('the stages of %j are found, also where they are commented out', (source, stages) => {
	expect(describeStages(source)).toEqual(stages);
});

/**
 * The places around and within a stage where a comment can stand; 'open' is a comment with a brace
 * that is never closed.
 */
const places = ['above', 'block', 'key', 'colon', 'value', 'brace', 'behind', 'open'] as const;
const operators = ['$match', '$limit', '$project', "'$a-b'"];
/**
 * Chosen to look like comments or stages where they are none, and to carry comments and line
 * breaks of their own.
 */
const values = [
	'{}',
	'5',
	"{ a: '// no comment', b: /a.b/s }",
	'{\n  a: { b: [1, 2] },\n  // inside\n  c: 1\n}',
	'/** a\n * hint */\n{ }',
];

/** The text of a pipeline with a comment in each place that may have one, and stages that are commented out. */
const pipelineTexts = fc
	.array(
		fc.record({
			operator: fc.constantFrom(...operators),
			value: fc.constantFrom(...values),
			disabled: fc.boolean(),
			comments: fc.array(fc.constantFrom(...places)),
		}),
		{ maxLength: 5 },
	)
	.map(stages => {
		// Numbers the comments, so that each can be recognised after the way through the stages.
		let count = 0;
		const texts = stages.map(({ operator, value, disabled, comments }) => {
			const note = (place: (typeof places)[number], line: boolean) => {
				if (!comments.includes(place)) return '';
				return line ? `// note${count++}\n` : `/* note${count++} */ `;
			};
			const stage =
				`{ ${note('key', false)}${operator} ${note('colon', false)}: ${value} ${note('value', true)}` +
				`${note('brace', false)}\n}`;
			// The brace without an end looks like the start of a disabled stage, and must be kept
			// as a mere comment.
			const above =
				note('above', true) + note('block', false) + (comments.includes('open') ? `\n// { note${count++}\n` : '');
			// A disabled stage gets '// ' before each line. The comma follows on its last line and
			// so is commented out with it.
			return `${above}\n${disabled ? stage.replace(/^/gm, '// ') : stage}, ${note('behind', true)}\n`;
		});
		// The text has to come before count in this object: it adds three more notes, and count is
		// read after them.
		return { text: `// note${count++}\n[${texts.join('')}// note${count++}\n] // note${count++}`, count, stages };
	});

test('a pipeline that goes from text to stages and back keeps every comment and every disabled stage', () => {
	fc.assert(
		fc.property(pipelineTexts, ({ text, count, stages }) => {
			const builder = new PipelineBuilder(text);
			expect(builder.syntaxErrors).toEqual([]);
			const { pipeline } = builder;
			const describe = () => builder.stages.map(({ operator, disabled }) => [operator, disabled]);
			// A quoted operator such as '$a-b' is given without its quotes by the stage.
			const expected = stages.map(({ operator, disabled }) => [operator.replaceAll("'", ''), disabled]);
			expect(describe()).toEqual(expected);
			expect(builder.getPipelineFromStages()).toEqual(pipeline);

			builder.stagesToSource();
			const { source } = builder;
			expect(builder.pipeline).toEqual(pipeline);
			const notes = [...source.matchAll(/note(\d+)/g)].map(([, number]) => Number(number));
			// Each number has to occur exactly once, so a comment that is lost and one that is
			// doubled both fail. The sort needs a comparison, or 10 would come before 2.
			expect(notes.sort((a, b) => a - b)).toEqual(Array.from({ length: count }, (_, number) => number));

			builder.sourceToStages();
			expect(describe()).toEqual(expected);
			builder.stagesToSource();
			// The first way back may lay out the text anew, so it isn't compared with the
			// original. From then on the text must stay the same.
			expect(builder.source).toBe(source);
		}),
		{ numRuns: 300 },
	);
});

test('a stage says what is missing, and takes part in the pipeline once it is whole', () => {
	const builder = new PipelineBuilder('[{ $limit: 1 }]');
	const stage = builder.addStage(0);
	expect(stage.isEmpty).toBe(true);
	// A stage without operator and value is left out, while one with only an operator makes the
	// pipeline fail below.
	expect(builder.getPipelineFromStages()).toEqual([{ $limit: 1 }]);
	stage.changeOperator('$match');
	expect(() => builder.getPipelineFromStages()).toThrow('Stage value can not be empty');
	stage.changeValue("{ a: '$$ROOT' ");
	// The closing brace is missing, so the error is at the end of the text, which is 14 characters
	// long.
	expect(stage.syntaxError).toMatchObject({ message: 'Unexpected token (1:14)', index: 14 });
	// A broken value is still written to the text as it stands, so that changing the view doesn't
	// cost the user's work.
	expect(builder.getPipelineStringFromStages()).toContain("$match: { a: '$$ROOT' ");
	// Put behind '$match: ' within braces this would parse as two fields, so the value has to be
	// checked by itself.
	stage.changeValue('{ a: 1 }, $limit: 5');
	expect(stage.syntaxError).not.toBeNull();
	stage.changeValue('/* b */ { a: 1, b: boolean }');
	// The offset counts the comment too: 19 is where boolean begins in the value as typed.
	expect(stage.syntaxError).toMatchObject({ message: 'Stage value is invalid', index: 19 });
	stage.changeValue('{ a: 1.5 }');
	expect(builder.getPipelineFromStages()).toEqual([{ $match: { a: 1.5 } }, { $limit: 1 }]);
	builder.moveStage(0, 1);
	stage.disabled = true;
	// There is no comma after $limit, since what follows is only a comment.
	expect(builder.getPipelineStringFromStages()).toBe('[\n  { $limit: 1 }\n  // { $match: { a: 1.5 } }\n]');
	builder.reset("[{ $match: { a: Double('1') } }]");
	expect(builder.getPipelineFromStages()).toEqual([{ $match: { a: new Double(1) } }]);
});
