import { evaluate } from './evaluate';
import { getTree } from './syntax/parser';
import { getStatement, withKnownErrors } from './transpiler';

/** The value that shell syntax stands for at this moment: records, lists and values of BSON. */
export const compileObject = (input: string): unknown =>
	withKnownErrors(() => evaluate(getStatement(getTree(input)), true));
