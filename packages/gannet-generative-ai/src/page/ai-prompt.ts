/*
 * Takes a prompt in plain words through sampling, generation and acceptance, and keeps what the
 * input shows of it. `submit` samples documents, sends their schema with the prompt to the AI
 * service and offers the answer to the owner, which decides whether it is used. Each submission
 * has its own `AbortController`; after each wait the code looks at the signal, so that an outdated
 * request can't change the state of a newer one. Log entries, usage events and feedback share the
 * request's ID.
 */
import type { DataService } from '@gannet/data-service-types';
import { StateStore } from '@gannet/gannet-app-registry/page';
import { openToast } from '@gannet/gannet-components/page';
import type { Logger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import { Namespace } from '@gannet/veltodb-ns';
import { getSimplifiedSchema } from '@gannet/veltodb-schema';
import type { AiKind, SkyloftAiService } from './ai-service';
import type { AiContent } from './answers';

interface AiPromptState {
	readonly isInputVisible: boolean;
	readonly text: string;
	/**
	 * 'success' lasts until the text changes or another request starts; a cancelled or failed
	 * request goes back to 'ready'.
	 */
	readonly status: 'ready' | 'fetching' | 'success';
	/**
	 * Stays through typing, cancelling and hiding, until the next submission or a reset to
	 * `initialState`.
	 */
	readonly errorMessage?: string;
	/** As the service gives it */
	readonly errorCode?: string;
	/** The request whose answer is shown */
	readonly lastRequestId?: string;
	/** The answer finds every document. */
	readonly isEmpty: boolean;
	/** The query bar was asked for it. */
	readonly isAggregationGeneratedFromQuery: boolean;
}

/**
 * The optional fields are spelled out as undefined because `setState` merges: a field left out
 * here would survive a reset.
 */
const initialState: AiPromptState = {
	isInputVisible: false,
	text: '',
	status: 'ready',
	isEmpty: false,
	isAggregationGeneratedFromQuery: false,
	errorMessage: undefined,
	errorCode: undefined,
	lastRequestId: undefined,
};

/** What has become of an answer */
export interface AcceptedAnswer {
	/** The options of the query, or the stages of the pipeline */
	shape: string[];
	isEmpty: boolean;
	/** For the usage event */
	properties?: Record<string, unknown>;
}

/** There is nothing in the answer that could be shown here. */
export class UnusableAnswerError extends Error {
	/**
	 * Reported as the `error_name` of the failure, whereas other errors all count as
	 * 'request_error'.
	 */
	constructor(
		override readonly name: string,
		message: string,
		/** It is shown elsewhere. */
		readonly isHandedOn = false,
	) {
		super(message);
	}
}

interface AiPromptOwner {
	kind: AiKind;
	namespace: string;
	/**
	 * Asked again for each usage event, so the event names the view at that moment.
	 */
	getEditorViewType(): string;
	/** Shows the answer, unless the user doesn't want it after all. */
	accept(content: AiContent, request: { userInput: string; requestId: string }): Promise<AcceptedAnswer | undefined>;
}

interface AiPromptServices {
	ai: SkyloftAiService;
	dataService: Pick<DataService, 'sample'>;
	preferences: Pick<PreferencesAccess, 'getPreferences'>;
	logger: Pick<Logger, 'log' | 'veltoLogId'>;
	track: TrackFunction;
}

/**
 * Read by position: the log ID, the log message and, for feedback, also the usage event and the ID
 * of the toast. A changed order would mix them up in `sendFeedback`.
 */
const records = {
	query: {
		context: 'AIQuery',
		succeeded: [1_001_000_199, 'AI query request succeeded'],
		failed: [1_001_000_198, 'AI query request failed'],
		cancelled: [1_001_000_197, 'Cancelled ai query request'],
		feedback: [1_001_000_224, 'AI query feedback', 'AI Query Feedback', 'query-ai-feedback-submitted'],
	},
	aggregation: {
		context: 'AIPipeline',
		succeeded: [1_001_000_228, 'AI pipeline request succeeded'],
		failed: [1_001_000_230, 'AI pipeline request failed'],
		cancelled: [1_001_000_231, 'Cancelled ai pipeline request'],
		feedback: [1_001_000_232, 'AI pipeline feedback', 'PipelineAI Feedback', 'pipeline-ai-feedback-submitted'],
	},
} as const;

/** The line in which the user says what shall be found, and what becomes of it. One request runs at a time. */
export class AiPrompt extends StateStore<AiPromptState> {
	readonly #owner: AiPromptOwner;
	readonly #services: AiPromptServices;
	/**
	 * The running request, or undefined. `submit` compares it by identity to find out whether its
	 * own request is still the current one.
	 */
	#request?: AbortController;

	constructor(owner: AiPromptOwner, services: AiPromptServices) {
		super(initialState);
		this.#owner = owner;
		this.#services = services;
	}

	/** Asks the user to sign in first, if need be. */
	async show(): Promise<void> {
		try {
			await this.#services.ai.access.request();
			this.setState({ isInputVisible: true });
		} catch {
			// A refusal is the user's own, and a failure has been told.
		}
	}

	hide(): void {
		// The text is kept, so the next `show` brings it back.
		this.cancel();
		this.setState({ isInputVisible: false, isAggregationGeneratedFromQuery: false });
	}

	changeText(text: string): void {
		// An edited text no longer matches the answer, so 'success' ends. During a request the
		// status stays 'fetching', since spreading `false` adds nothing.
		this.setState({ text, ...(this.state.status === 'success' && { status: 'ready' }) });
	}

	cancel(): void {
		// Without a running request the status is left alone, so hiding the input after an answer
		// keeps its 'success'.
		if (!this.#request) return;
		this.#request.abort();
		this.#request = undefined;
		this.setState({ status: 'ready' });
	}

	/** A pipeline that the query bar was asked for is shown now. */
	showGeneratedFromQuery(text: string, lastRequestId: string): void {
		// Otherwise the answer to a running request could later replace what is shown here.
		this.cancel();
		const isFromQuery = { isInputVisible: true, isAggregationGeneratedFromQuery: true };
		// `initialState` comes first, so old errors are wiped before the new values are laid over
		// it.
		this.setState({ ...initialState, ...isFromQuery, status: 'success', text, lastRequestId });
	}

	forgetQuery(): void {
		this.setState({ isAggregationGeneratedFromQuery: false });
	}

	/**
	 * A failed request ends up in the state and not in the returned promise, so callers can let go
	 * of the promise.
	 */
	async submit(userInput: string): Promise<void> {
		// There is no detour through 'ready' as in `cancel`, because the status becomes 'fetching'
		// below anyway.
		this.#request?.abort();
		const request = new AbortController();
		this.#request = request;
		const { signal } = request;
		const requestId = crypto.randomUUID();
		const { log, veltoLogId } = this.#services.logger;
		const { context, succeeded, cancelled } = records[this.#owner.kind];
		this.#track('AI Prompt Submitted', {
			user_input_length: userInput.length,
			has_sample_documents: this.#services.preferences.getPreferences().enableGenAISampleDocumentPassing,
			request_id: requestId,
		});
		this.setState({ status: 'fetching', errorMessage: undefined, errorCode: undefined });
		try {
			const content = await this.#generate(userInput, requestId, signal);
			// An answer that comes in spite of the abort is logged as cancelled and kept from the
			// owner. If the abort makes `#generate` throw instead, the catch block passes over it.
			if (signal.aborted) return void log.info(veltoLogId(cancelled[0]), context, cancelled[1], { requestId });
			// Undefined means that the user declined the answer: the status returns to 'ready'
			// with no error.
			const accepted = await this.#owner.accept(content, { userInput, requestId });
			if (accepted) {
				const { shape, isEmpty, properties } = accepted;
				log.info(veltoLogId(succeeded[0]), context, succeeded[1], { requestId, shape, ...properties });
				this.#track('AI Response Generated', { query_shape: shape, request_id: requestId, ...properties });
				// The request may have been aborted while the owner was accepting. The answer
				// still counts in the log and the usage events, but the state now belongs to
				// whoever aborted.
				if (!signal.aborted) this.setState({ status: 'success', lastRequestId: requestId, isEmpty });
			} else if (!signal.aborted) this.setState({ status: 'ready' });
		} catch (error) {
			if (!signal.aborted) this.#fail(error, requestId);
		} finally {
			// A newer submission may have put its own controller here; clearing that would make
			// the newer request impossible to cancel.
			if (this.#request === request) this.#request = undefined;
		}
	}

	async #generate(userInput: string, requestId: string, signal: AbortSignal): Promise<AiContent> {
		const { ai, dataService, preferences } = this.#services;
		const { kind, namespace } = this.#owner;
		const { enableGenAISampleDocumentPassing } = preferences.getPreferences();
		// Up to four documents are read in any case, because the schema is derived from them. The
		// documents themselves go along only if the preference allows it.
		const documents = await dataService.sample(
			namespace,
			{ query: {}, size: 4 },
			{ promoteValues: false },
			{ abortSignal: signal },
		);
		const { database: databaseName, collection: collectionName } = new Namespace(namespace);
		return ai.generate(kind, {
			userInput,
			collectionName,
			databaseName,
			schema: await getSimplifiedSchema(documents),
			sampleDocuments: enableGenAISampleDocumentPassing ? documents : undefined,
			requestId,
			signal,
		});
	}

	#fail(error: unknown, requestId: string): void {
		// The cast merely lets the fields be read; which of them exist depends on where the error
		// comes from.
		const { name, message, statusCode, code, errorCode } = error as Error & Record<string, string | number | undefined>;
		const { log, veltoLogId } = this.#services.logger;
		const { context, failed } = records[this.#owner.kind];
		const isUnusable = error instanceof UnusableAnswerError;
		const errorName = isUnusable ? name : 'request_error';
		const status = statusCode ?? code;
		// For example, status 429 with the code 'TOO_MANY_REQUESTS' is tracked as 'request_error'
		// with that code; without a code, the name of the error fills in.
		const reason = isUnusable ? undefined : (errorCode ?? name);
		const facts = { statusCode: status, errorMessage: message, errorName, errorCode: reason, requestId };
		log.warn(veltoLogId(failed[0]), context, failed[1], facts);
		this.#track('AI Response Failed', {
			error_name: errorName,
			status_code: status,
			error_code: reason ?? '',
			request_id: requestId,
		});
		if (statusCode === 401) {
			const title = 'Network Error';
			openToast('ai-unauthorized', { variant: 'important', title, description: 'Unauthorized' });
			// Closes the input and drops the text as well, so the toast is what tells the user.
			this.setState(initialState);
		} else if (isUnusable && error.isHandedOn) this.setState({ status: 'ready' });
		else this.setState({ status: 'ready', errorMessage: message, errorCode: errorCode as string | undefined });
	}

	sendFeedback(feedback: 'positive' | 'negative', text: string): void {
		const { logger, track } = this.#services;
		// The ID of the answer on show, so the feedback can be matched with the events of that
		// request.
		const { lastRequestId: requestId } = this.state;
		const { context, feedback: record } = records[this.#owner.kind];
		const [id, message, event, toast] = record;
		logger.log.info(logger.veltoLogId(id), context, message, { feedback, requestId, text });
		track(event, { feedback, text, request_id: requestId });
		openToast(toast, { variant: 'success', title: 'Your feedback has been submitted.', timeout: 10_000 });
	}

	#track(event: string, properties: Record<string, unknown>): void {
		this.#services.track(event, { editor_view_type: this.#owner.getEditorViewType(), ...properties });
	}
}
