/*
 * Turns a sentence of the user into a POST to the cloud service, and the JSON that comes back into
 * a checked AiContent. The constructor starts saving the rollout preference, and generate waits
 * for that before it checks the preferences, builds the body and sends it. The kind picks both the
 * end of the address and the reader of the answer. The consent object is only held for others to
 * ask: generate doesn't wait for it.
 */
import { type Document, EJSON } from '@gannet/bson';
import type { Logger } from '@gannet/gannet-logging';
import { isAIFeatureEnabled, type PreferencesAccess } from '@gannet/gannet-preferences-model';
import { SkyloftServiceError } from '@gannet/skyloft-service';
import type { SkyloftService } from '@gannet/skyloft-service/page';
import { type AiContent, readAggregationAnswer, readQueryAnswer } from './answers';
import { type Consent, skipsSignIn } from './consent';

export interface AiRequest {
	userInput: string;
	collectionName: string;
	databaseName: string;
	/** Of the fields of some documents. */
	schema: object;
	/** Only if the user has allowed it. */
	sampleDocuments?: Document[];
	requestId: string;
	signal: AbortSignal;
}

/** In UTF-16 code units */
const maxBodyLength = 5_120_000;

/**
 * The keys are also the ends of the addresses, so a new kind needs a reader here and an endpoint
 * of the same name.
 */
const readers = { query: readQueryAnswer, aggregation: readAggregationAnswer };
export type AiKind = keyof typeof readers;

/** Has the cloud service turn sentences into queries and pipelines. */
export class SkyloftAiService {
	readonly #isRolledOut: Promise<unknown>;

	constructor(
		readonly access: Consent,
		private readonly cloud: Pick<SkyloftService, 'adminApiEndpoint' | 'authenticatedFetch'>,
		private readonly preferences: Pick<PreferencesAccess, 'getPreferences' | 'savePreferences'>,
		private readonly logger: Pick<Logger, 'log' | 'veltoLogId'>,
	) {
		const { networkTraffic } = preferences.getPreferences();
		const cloudFeatureRolloutAccess = { GEN_AI_GANNET: true };
		this.#isRolledOut = networkTraffic ? preferences.savePreferences({ cloudFeatureRolloutAccess }) : Promise.resolve();
	}

	protected getUrl(kind: AiKind): string {
		return this.cloud.adminApiEndpoint(`ai/api/v1/vql-${kind}`);
	}

	async generate(kind: AiKind, request: AiRequest): Promise<AiContent> {
		const { log, veltoLogId } = this.logger;
		await this.#isRolledOut;
		if (!skipsSignIn && !isAIFeatureEnabled(this.preferences.getPreferences())) {
			throw new Error("Gannet' AI functionality is not currently enabled. Please try again later.");
		}
		// What isn't taken out here goes into the body: a new field of AiRequest is sent along
		// unless this line names it.
		const { requestId, signal, ...content } = request;
		const body = createBody(content);
		const url = `${this.getUrl(kind)}?request_id=${encodeURIComponent(requestId)}`;
		const { userInput, collectionName, databaseName } = content;
		const facts = { url, userInput, collectionName, databaseName, messageBodyLength: body.length, requestId };
		log.info(veltoLogId(1_001_000_308), 'SkyloftAIService', 'Running AI query generation request', facts);
		const headers = { 'Content-Type': 'application/json', Accept: 'application/json' };
		const response = await this.cloud.authenticatedFetch(url, { method: 'POST', headers, body, signal });
		// Read as text, since a body can be read only once and the log below needs what couldn't
		// be parsed.
		const text = await response.text();
		let answer: unknown;
		try {
			answer = JSON.parse(text);
		} catch {
			const message = 'Failed to parse the response from AI API';
			log.info(veltoLogId(1_001_000_310), 'SkyloftAIService', message, { text, requestId });
			throw new SkyloftServiceError('ServerError', 500, 'Internal server error', 'INTERNAL_SERVER_ERROR');
		}
		return readers[kind](answer);
	}
}

/**
 * Falls back to the first sample alone, and throws before anything is sent if that is still too
 * long. Three samples making 6,000,000 units exceed the limit, while one of about 2,000,000 fits.
 */
function createBody({ sampleDocuments, ...content }: Omit<AiRequest, 'requestId' | 'signal'>): string {
	// The extended JSON is parsed again so that the samples are nested as objects, not as one
	// string. Without samples the property is undefined and left out.
	const print = (documents?: Document[]) =>
		JSON.stringify({
			...content,
			sampleDocuments: documents && JSON.parse(EJSON.stringify(documents, { relaxed: false })),
		});
	const body = print(sampleDocuments);
	if (body.length <= maxBodyLength) return body;
	const shortBody = sampleDocuments ? print(sampleDocuments.slice(0, 1)) : body;
	if (shortBody.length <= maxBodyLength) return shortBody;
	throw new Error(
		'Sorry, your request is too large. Please use a smaller prompt or try using this feature on a collection with smaller documents.',
	);
}
