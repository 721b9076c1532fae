import type { GeneratorResult } from '@babel/generator';

/** What the engine tells of a call. */
export interface CallSite {
	getFunctionName(): string | null;
	/** The name that the code has given itself. */
	getScriptNameOrSourceURL(): string | null;
	getLineNumber(): number | null;
	getColumnNumber(): number | null;
	isAsync(): boolean;
}

/** Where a call stands in what the user has typed. */
interface ScriptPlace {
	line: number;
	/** Whether it stands in the inner function to which the statements of the user's have moved. */
	isInner: boolean;
}

export type PlaceFinder = (call: CallSite) => ScriptPlace | undefined;

/** Where a piece of printed code comes from. */
interface Mapping {
	generated: { line: number; column: number };
	original?: { line: number };
}

export function createPlaceFinder(result: GeneratorResult): PlaceFinder {
	const { code, rawMappings } = result as GeneratorResult & { rawMappings: readonly Mapping[] };
	const lines = code.split('\n');
	/** The last thing in the code is the call that runs it all. */
	const end = { line: lines.length, column: lines.at(-1)?.lastIndexOf('()') ?? 0 };
	return call => {
		const [line, column] = [call.getLineNumber() ?? 0, call.getColumnNumber() ?? 0];
		if (line === end.line && column > end.column) return undefined;
		const mapping = rawMappings.findLast(({ generated }) => generated.line === line && generated.column < column);
		return (
			mapping?.original && { line: mapping.original.line, isInner: /^_run\d*$/.test(call.getFunctionName() ?? '') }
		);
	};
}
