/** Says what is wrong with the text of a pipeline or of one of its stages. */
export class PipelineParserError extends SyntaxError {
	override name = 'PipelineParserError';

	constructor(
		message: string,
		/** The place in the text that this is about, where it is about one. */
		readonly index?: number,
	) {
		super(message);
	}
}
