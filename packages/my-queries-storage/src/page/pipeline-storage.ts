import { type FileBackend, FileUserData, type UnreadableRecords, z } from '@gannet/gannet-user-data';

const legacyStageSchema = z.object({ stageOperator: z.string(), isEnabled: z.boolean(), stage: z.string() });

const storedPipelineSchema = z.object({
	id: z.string(),
	name: z.string(),
	namespace: z.string(),
	/** Whether new stages come with comments that explain them. */
	comments: z.boolean().optional(),
	/** Whether stages show their results by themselves. */
	autoPreview: z.boolean().optional(),
	collationString: z.string().optional(),
	host: z.string().nullish(),
	/** A list in the shell's syntax, in which disabled stages are comments. */
	pipelineText: z.string().optional(),
	lastModified: z.coerce.date<Date | number>().default(new Date(0)),
	/** What early versions had in place of the text. */
	pipeline: z.array(legacyStageSchema).optional(),
});

export type LegacyPipelineStage = z.output<typeof legacyStageSchema>;
type StoredPipeline = z.output<typeof storedPipelineSchema>;
export type SavedPipeline = Omit<StoredPipeline, 'pipeline' | 'pipelineText'> & { pipelineText: string };

type PipelineAttributes = Omit<SavedPipeline, 'lastModified'>;

/** Named pipelines, each in a file of its own. */
export class PipelineStorage {
	readonly #files: FileUserData<typeof storedPipelineSchema>;

	constructor(backend: FileBackend) {
		this.#files = new FileUserData(storedPipelineSchema, { subdir: 'SavedPipelines', backend });
	}

	/** What can't be read is left out. */
	async loadAll(): Promise<SavedPipeline[]> {
		const { data } = await this.#files.readAll().catch(() => ({ data: [] }));
		return Promise.all(data.map(withText));
	}

	findUnreadable(): Promise<UnreadableRecords> {
		return this.#files.findUnreadable();
	}

	async loadMany(predicate: (pipeline: SavedPipeline) => boolean): Promise<SavedPipeline[]> {
		return (await this.loadAll()).filter(predicate);
	}

	async loadOne(id: string): Promise<SavedPipeline | undefined> {
		const stored = await this.#files.readOne(id);
		return stored && withText(stored);
	}

	createOrUpdate(id: string, pipeline: PipelineAttributes): Promise<SavedPipeline> {
		return this.#save(id, pipeline);
	}

	create(pipeline: PipelineAttributes): Promise<SavedPipeline> {
		return this.#save(pipeline.id, pipeline);
	}

	async updateAttributes(id: string, attributes: Partial<PipelineAttributes>): Promise<SavedPipeline> {
		return this.#save(id, { ...(await this.loadOne(id)), ...attributes } as PipelineAttributes);
	}

	delete(id: string): Promise<boolean> {
		return this.#files.delete(id);
	}

	/** Gives what is stored afterwards, and fails when that isn't this pipeline. */
	async #save(id: string, attributes: PipelineAttributes): Promise<SavedPipeline> {
		const pipeline = { ...attributes, pipeline: undefined, lastModified: Date.now() };
		return withText(await this.#files.updateAttributes(id, pipeline));
	}
}

async function withText({ pipeline, pipelineText, ...rest }: StoredPipeline): Promise<SavedPipeline> {
	return { ...rest, pipelineText: pipelineText ?? (await writeStages(pipeline)) };
}

async function writeStages(stages: LegacyPipelineStage[] = []): Promise<string> {
	const blocks = stages.map(({ stageOperator, isEnabled, stage }) => {
		const block = `{\n  ${stageOperator}: ${stage}\n}`;
		return isEnabled ? block : block.replace(/^/gm, '// ');
	});
	const text = `[\n${blocks.join(',\n')}\n]`;
	// The editor is loaded when it is needed: it is large, and files of this kind are rare.
	const { prettify } = await import('@gannet/gannet-editor/page');
	try {
		return prettify(text);
	} catch {
		return text;
	}
}
