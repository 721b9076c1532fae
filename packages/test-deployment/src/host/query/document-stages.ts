/*
 * Compiles the pipeline stages that reshape a single document into functions from a document to
 * its successor. The shape of an argument is checked while compiling, so a malformed stage fails
 * before it is applied to a document; the type of a new root is known only once its expression has
 * run. An update pipeline compiles its stages in order and then feeds the result of each one to
 * the next.
 */
import type { Document } from '@gannet/bson';
import { CommandError } from '../errors';
import { compileExpression, type QueryContext } from './expressions';
import { compileAddition, compileProjection, type Transform } from './projection';
import { isDocument, typeName } from './values';

type Compiler = (argument: unknown, context: QueryContext) => Transform;

function recordOf(argument: unknown, stage: string): Document {
	if (isDocument(argument)) return argument;
	throw new CommandError(40272, `${stage} specification stage must be an object, got ${typeName(argument)}`);
}

function replaceRoot(source: unknown, context: QueryContext): Transform {
	const expression = compileExpression(source, context);
	return (document, variables) => {
		const root = expression(document, variables);
		if (isDocument(root)) return root;
		throw new CommandError(
			40228,
			`'newRoot' expression must evaluate to an object, but resulting value was of type: '${typeName(root)}'`,
		);
	};
}

/**
 * The stage name serves only the error message; `$addFields` and `$set` behave alike.
 */
const addFields =
	(stage: string): Compiler =>
	(argument, context) =>
		compileAddition(recordOf(argument, stage), context);

/** Stages that turn each document into another one. Updates may be made of them, too. */
export const documentStages: Record<string, Compiler> = {
	$project: (argument, context) => compileProjection(recordOf(argument, '$project'), context),
	$addFields: addFields('$addFields'),
	$set: addFields('$set'),
	$unset(argument, context) {
		// A single path becomes a list of one, so one check covers both spellings and also refuses
		// an empty list.
		const paths = [argument].flat();
		if (!paths.length || !paths.every(path => typeof path === 'string'))
			throw new CommandError(31002, '$unset specification must be a string or an array with at least one field');
		// `['a', 'b']` becomes the projection `{a: false, b: false}`; a path given twice ends up
		// as one key.
		return compileProjection(Object.fromEntries(paths.map(path => [path, false])), context);
	},
	$replaceRoot: (argument, context) => replaceRoot(recordOf(argument, '$replaceRoot').newRoot, context),
	$replaceWith: replaceRoot,
};

/** The name and argument of a stage. */
export function readStage(stage: unknown): [name: string, argument: unknown] {
	// Anything but a document counts as having no fields and so fails with the same error as `{}`.
	const entries = isDocument(stage) ? Object.entries(stage) : [];
	if (entries.length === 1) return entries[0] as [string, unknown];
	throw new CommandError(40323, 'A pipeline stage specification object must contain exactly one field.');
}

/** An update written as a pipeline. */
export function compileTransforms(stages: unknown[], context: QueryContext): Transform {
	const transforms = stages.map(stage => {
		const [name, argument] = readStage(stage);
		// An inherited name such as `toString` must not pass for a stage.
		if (!Object.hasOwn(documentStages, name))
			throw new CommandError('InvalidOptions', `${name} is not allowed to be used within an update`);
		return (documentStages[name] as Compiler)(argument, context);
	});
	// Without stages the given document itself comes back, not a copy.
	return (document, variables) => transforms.reduce((result, transform) => transform(result, variables), document);
}
