import type { Document } from '@gannet/bson';
import type { PipelineParserError } from './pipeline-parser-error';
import { parseStage } from './source';
import type { StageText } from './stage-texts';

let lastId = 0;

/** Numbers everything that stands in a list of stages, in all tabs of the window. */
export const createCardId = (): number => ++lastId;

/** One stage, as the user edits it. */
export class PipelineStage implements StageText {
	readonly id = createCardId();
	operator: string;
	value: string;
	disabled: boolean;
	readonly comments: readonly string[];
	readonly remark: string;
	syntaxError: PipelineParserError | null = null;

	constructor({ operator = '', value = '', disabled = false, comments = [], remark = '' }: Partial<StageText> = {}) {
		this.operator = operator;
		this.value = value;
		this.disabled = disabled;
		this.comments = comments;
		this.remark = remark;
		this.#check();
	}

	/** The user has yet to write it. */
	get isEmpty(): boolean {
		return !this.operator.trim() && !this.value.trim();
	}

	changeOperator(operator: string): void {
		this.operator = operator;
		this.#check();
	}

	changeValue(value: string): void {
		this.value = value;
		this.#check();
	}

	/** Reads the text anew: by now `new Date()` means a later time. Fails with the stage's error when it has one. */
	toBSON(): Document {
		return parseStage(this.operator, this.value);
	}

	#check(): void {
		try {
			parseStage(this.operator, this.value);
			this.syntaxError = null;
		} catch (error) {
			this.syntaxError = error as PipelineParserError;
		}
	}
}
