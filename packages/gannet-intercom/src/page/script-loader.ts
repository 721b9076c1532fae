/*
 * Injects the widget's script, removes it and passes it commands. Loading and unloading go through
 * a queue, while tracking calls the function on `window` directly. The script element and that
 * function are the shared state by which a load tells what is already there.
 */
import { buildSettings, messagingHost } from '@gannet/gannet-build-settings';
import { createLogger } from '@gannet/gannet-logging';
import { createQueue } from '@gannet/gannet-utils';

/** What the widget may know of its user. */
export interface IntercomMetadata {
	user_id: string;
	app_id: string;
	/** Seconds since 1970 */
	created_at: number;
	app_name: string;
	app_version: string;
	app_stage: string;
}

type Command = (command: string, ...args: unknown[]) => void;

declare global {
	interface Window {
		/** The widget's own function. Until its script is there, a placeholder keeps the commands in `q`. */
		Intercom?: Command & { q?: unknown[][] };
	}
}

const { log, veltoLogId, debug } = createLogger('GANNET-INTERCOM');
const scriptId = 'intercom-script';

const widgetAddress = `https://${messagingHost}/widget/${buildSettings.FERRULE_METRICS_INTERCOM_APP_ID}`;

/** Puts the widget into the page and takes it away again, one after the other in the order of the calls. */
export class IntercomScriptLoader {
	/**
	 * Belongs to one loader, so steps of two loaders aren't ordered among each other.
	 */
	readonly #enqueue = createQueue();

	/**
	 * Readable from outside because `setupIntercom` tests this address before loading.
	 */
	constructor(readonly address = widgetAddress) {}

	load(metadata: IntercomMetadata): void {
		this.#add(() => this.#load(metadata));
	}

	unload(): void {
		this.#add(unload);
	}

	/**
	 * Callers don't wait for the step. An error that the step doesn't catch itself, such as one
	 * from the 'update' command, ends in the log.
	 */
	#add(step: () => Promise<void>) {
		this.#enqueue(step).catch(error => debug('queue error', error));
	}

	async #load(metadata: IntercomMetadata) {
		log.info(veltoLogId(1_001_000_116), 'Intercom', 'Loading intercom script');
		if (document.getElementById(scriptId)) return debug('intercom script already present on the page, skipping.');
		// True after an unload, which removes the element but leaves the function. The widget is
		// then revived with fresh metadata, and no script is added.
		if (window.Intercom) {
			window.Intercom('reattach_activator');
			window.Intercom('update', metadata);
			return;
		}
		try {
			const waiting: unknown[][] = [];
			// Set before waiting for the page, so that events tracked in the meantime are
			// collected in `q`.
			window.Intercom = Object.assign((...command: unknown[]) => void waiting.push(command), { q: waiting });
			if (document.readyState !== 'complete')
				await new Promise(resolve => window.addEventListener('load', resolve, { once: true }));
			const script = Object.assign(document.createElement('script'), { id: scriptId, async: true, src: this.address });
			document.head.prepend(script);
			// Goes into the placeholder's queue: an async script can't run before this code has
			// finished, so the widget finds 'boot' there when it starts.
			window.Intercom('boot', metadata);
			log.info(veltoLogId(1_001_000_111), 'Intercom', 'Intercom booted with metadata', metadata);
		} catch (error) {
			log.warn(veltoLogId(1_001_000_112), 'Intercom', 'Failed to inject intercom script', {
				error: (error as Error).stack,
			});
		}
	}
}

async function unload() {
	log.info(veltoLogId(1_001_000_113), 'Intercom', 'Unloading intercom script');
	try {
		// The commands come before the removal, and the optional calls make unloading harmless
		// when nothing was ever loaded.
		window.Intercom?.('hide');
		window.Intercom?.('shutdown');
		document.getElementById(scriptId)?.remove();
		log.warn(veltoLogId(1_001_000_114), 'Intercom', 'Intercom script unloaded');
	} catch (error) {
		log.warn(veltoLogId(1_001_000_115), 'Intercom', 'Failed to unload intercom script', {
			error: (error as Error).message,
		});
	}
}

export const intercomEvents = { submittedNlPrompt: 'submitted-nl-prompt' } as const;

/** Tells the widget, if there is one, what the user has done. */
export function intercomTrack(
	event: (typeof intercomEvents)[keyof typeof intercomEvents],
	metadata?: Record<string, unknown>,
): void {
	// A failure in the widget must not disturb the action being tracked, so it is just logged.
	// Before the first load the event is dropped.
	try {
		window.Intercom?.('track', event, metadata);
	} catch (error) {
		debug('intercom track error', error);
	}
}
