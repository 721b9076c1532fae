import { prettify } from '@gannet/gannet-editor/page';
import { wrapField } from '@gannet/query-vocabulary';
import { syntax } from '@gannet/shell-literal-parser';
import { type Comment, type ObjectExpression, type Property, tokenizer } from 'acorn';
import { checkSource, getKeyName, parseList } from './source';

/** A stage as it stands in a text, with the comments that belong to it. */
export interface StageText {
	operator: string;
	/** With the comments between the braces, which the user sees only here. */
	value: string;
	/** Commented out. */
	disabled: boolean;
	/** The comments above it, each on lines of its own. */
	comments: readonly string[];
	/** The comment behind it. */
	remark: string;
}

/** The comments of a pipeline that belong to no stage. */
interface PipelineComments {
	above: readonly string[];
	afterStages: readonly string[];
	below: readonly string[];
}

export const noComments: PipelineComments = { above: [], afterStages: [], below: [] };

/** Takes a text apart that has been found to be a pipeline. Nothing gets lost: each comment belongs to something. */
export function readStages(text: string): { stages: StageText[]; comments: PipelineComments } {
	const { source, list, comments } = parseList(text);
	const between = (start: number, end: number) =>
		comments.filter(comment => comment.start >= start && comment.end <= end);
	const write = (comment: Comment) => source.slice(comment.start, comment.end);

	const readStage = (element: ObjectExpression, above: string[]): StageText => {
		const [{ key, value }] = element.properties as [Property];
		const valueText = [
			...between(element.start, value.start).map(comment => `${write(comment)}\n`),
			source.slice(value.start, value.end),
			...between(value.end, element.end).map(comment => {
				const isOnSameLine = !source.slice(value.end, comment.start).includes('\n');
				return `${isOnSameLine ? ' ' : '\n'}${write(comment)}`;
			}),
		];
		return {
			operator: getKeyName(key),
			value: layOut(valueText.join('')),
			disabled: false,
			comments: above,
			remark: '',
		};
	};

	const stages: StageText[] = [];
	let position = list.start;
	const readCommentsUpTo = (end: number) => {
		const gap = between(position, end);
		const previous = stages.at(-1);
		if (previous && gap[0] && isRemark(gap[0], source.slice(position, gap[0].start))) {
			previous.remark = write(gap.shift() as Comment);
		}
		const found = findDisabledStages(gap, write);
		stages.push(...found.stages);
		return found.comments;
	};
	for (const element of list.elements as ObjectExpression[]) {
		const above = readCommentsUpTo(element.start);
		stages.push(readStage(element, above));
		position = element.end;
	}
	return {
		stages,
		comments: {
			above: between(0, list.start).map(write),
			afterStages: readCommentsUpTo(list.end),
			below: between(list.end, source.length).map(write),
		},
	};
}

/** Whether a comment speaks of what stands before it on its line. A stage may be commented out there, too. */
const isRemark = ({ type, value }: Comment, before: string) =>
	type === 'Line' && !before.includes('\n') && !/^\s*\{/.test(value);

interface FoundStages {
	stages: StageText[];
	/** What is left of the comments after the last of them. */
	comments: string[];
}

/** Finds the stages that are commented out. What else the comments say stays a comment of the next stage. */
function findDisabledStages(comments: readonly Comment[], write: (comment: Comment) => string): FoundStages {
	const found: FoundStages = { stages: [], comments: [] };
	for (const group of groupComments(comments)) {
		const { stages, comments } = findStagesInText(textOf(group));
		if (stages.length > 0) {
			stages[0].comments = [...found.comments, ...stages[0].comments];
			found.stages.push(...stages);
			found.comments = comments;
		} else {
			found.comments.push(...group.map(write));
		}
	}
	return found;
}

/** Line comments that follow each other are one text, and each block comment is one. */
function groupComments(comments: readonly Comment[]): Comment[][] {
	const groups: Comment[][] = [];
	for (const comment of comments) {
		const last = groups.at(-1);
		if (comment.type === 'Line' && last?.[0].type === 'Line') last.push(comment);
		else groups.push([comment]);
	}
	return groups;
}

const textOf = (group: readonly Comment[]) =>
	group
		.flatMap(({ type, value }) =>
			type === 'Line'
				? value.replace(/^\s/, '')
				: value
						.split('\n')
						.map(line => line.replace(/^\s*\*/, ''))
						.filter(line => line.trim()),
		)
		.join('\n');

function findStagesInText(text: string): FoundStages {
	const found: FoundStages = { stages: [], comments: [] };
	let position = 0;
	while (position < text.length) {
		const rest = text.slice(position);
		const stageText = rest.slice(0, findObjectEnd(rest));
		const list = `[${stageText}\n]`;
		if (stageText && checkSource(list).syntaxErrors.length === 0) {
			const [stage] = readStages(list).stages;
			// What separates it from the next one, and a comment behind it
			const [end, remark = ''] = /^[ \t]*[,;]?[ \t]*(\/\/.*)?\n?/.exec(rest.slice(stageText.length)) ?? [''];
			found.stages.push({ ...stage, disabled: true, comments: [...found.comments, ...stage.comments], remark });
			found.comments = [];
			position += stageText.length + end.length;
		} else {
			const [line] = rest.split('\n', 1);
			found.comments.push(`// ${line}`.trimEnd());
			position += line.length + 1;
		}
	}
	return found;
}

/** Where the object ends that the text begins with; 0 when there is none. */
function findObjectEnd(text: string): number {
	if (!/^\s*\{/.test(text)) return 0;
	let depth = 0;
	try {
		for (const { type, end } of tokenizer(text, syntax)) {
			if (type.label === '{' || type.label === '${') depth++;
			if (type.label === '}' && --depth === 0) return end;
		}
	} catch {
		// The comment is prose.
	}
	return 0;
}

/** The text of a pipeline. Where a stage can't be read, it isn't laid out anew. */
export const printPipeline = (stages: readonly StageText[], { above, afterStages, below }: PipelineComments): string =>
	layOut([...above, '[', ...stages.flatMap(printStage), ...afterStages, ']', ...below].join('\n'));

function printStage({ operator, value, disabled, comments, remark }: StageText): string[] {
	const stage = `{ ${wrapField(operator)}: ${value}\n}`;
	if (!disabled) return [...comments, `${stage}, ${remark}`];
	return [...comments, ...(remark ? [remark] : []), layOut(stage).replace(/^/gm, '// ')];
}

/** Gives back as it is what can't be read. */
export function layOut(text: string): string {
	try {
		return prettify(text);
	} catch {
		return text;
	}
}
