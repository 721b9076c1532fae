/*
 * Swaps two things in the general service: access comes from an opt-in instead of a sign-in, and
 * the address names the project.
 */
import type { Logger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import type { SkyloftService } from '@gannet/skyloft-service/page';
import { type AiKind, SkyloftAiService } from '../ai-service';
import { AiOptIn } from './ai-opt-in';

/** Generates queries for the project that a page of the web console belongs to. */
export class ConsoleAiService extends SkyloftAiService {
	/**
	 * Kept a second time because the base class has its own reference as private. It is set only
	 * after super returns, so the base constructor must not call getUrl.
	 */
	readonly #cloud: SkyloftService;
	readonly #projectId: string;

	constructor(projectId: string, cloud: SkyloftService, preferences: PreferencesAccess, logger: Logger) {
		super(new AiOptIn(cloud, preferences), cloud, preferences, logger);
		this.#cloud = cloud;
		this.#projectId = projectId;
	}

	protected override getUrl(kind: AiKind): string {
		return this.#cloud.cloudEndpoint('ai', 'v1', 'groups', this.#projectId, `vql-${kind}`);
	}
}
