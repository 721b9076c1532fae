import type { Document } from '@gannet/bson';
import type { PipelineParserError } from './pipeline-parser-error';
import { PipelineStage } from './pipeline-stage';
import { checkSource } from './source';
import { layOut, noComments, printPipeline, readStages } from './stage-texts';

/**
 * A pipeline in its two forms, a text and a list of stages. While the user edits one, the other is out of date until it
 * is made anew from the first.
 */
export class PipelineBuilder {
	source = '';
	/** What the source said when it was changed, null while it can't be read. */
	pipeline: Document[] | null = [];
	syntaxErrors: readonly PipelineParserError[] = [];
	stages: PipelineStage[] = [];
	#comments = noComments;

	constructor(source?: string) {
		this.reset(source);
	}

	/** Begins anew with another pipeline. */
	reset(source = '[]'): void {
		this.stages = [];
		this.#comments = noComments;
		this.changeSource(source);
		this.sourceToStages();
	}

	changeSource(source: string): void {
		this.source = source;
		({ pipeline: this.pipeline, syntaxErrors: this.syntaxErrors } = checkSource(source));
	}

	/** Leaves the stages as they are while the source has errors. */
	sourceToStages(): void {
		if (this.syntaxErrors.length > 0) return;
		const { stages, comments } = readStages(this.source);
		this.stages = stages.map(stage => new PipelineStage(stage));
		this.#comments = comments;
	}

	stagesToSource(): void {
		this.changeSource(this.getPipelineStringFromStages());
	}

	/** Reads the source anew: by now `new Date()` means a later time. Fails when it has errors. */
	getPipelineFromSource(): Document[] {
		const { pipeline, syntaxErrors } = checkSource(this.source);
		if (!pipeline || syntaxErrors.length > 0) throw syntaxErrors[0];
		return pipeline;
	}

	getPipelineStringFromSource(): string {
		return layOut(this.source);
	}

	/** Leaves out disabled stages and those that the user has yet to write. Fails when one has an error. */
	getPipelineFromStages(stages: readonly PipelineStage[] = this.stages): Document[] {
		return stages.filter(stage => !stage.isEmpty && !stage.disabled).map(stage => stage.toBSON());
	}

	getPipelineStringFromStages(): string {
		return printPipeline(
			this.stages.filter(stage => !stage.isEmpty),
			this.#comments,
		);
	}

	/** Gives the new, empty stage. */
	addStage(index = this.stages.length): PipelineStage {
		const stage = new PipelineStage();
		this.stages.splice(index, 0, stage);
		return stage;
	}

	removeStage(index: number): void {
		this.stages.splice(index, 1);
	}

	moveStage(from: number, to: number): void {
		this.stages.splice(to, 0, ...this.stages.splice(from, 1));
	}
}
