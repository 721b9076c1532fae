import { type SafeStorage, waitForLock } from '@gannet/desktop-runtime/main';
import { FileUserData, z } from '@gannet/gannet-user-data';
import { createFileBackend } from '@gannet/gannet-user-data/host';
import { createQueue } from '@gannet/gannet-utils';

const id = 'SkyloftPluginState';
/** Another copy of the program may stand still while it renews the tokens. */
const longestRenewalMS = 30_000;

/** Keeps the tokens between two runs, sealed with the key of the system's keyring. Without a keyring nothing is kept. */
export class SkyloftAuthStateStore {
	readonly #records: FileUserData<z.ZodOptional<z.ZodString>>;
	readonly #enqueue = createQueue();

	constructor(
		private readonly safeStorage: Pick<SafeStorage, 'asked' | 'encryptString' | 'decryptString'>,
		private readonly basePath: string,
	) {
		const backend = createFileBackend(basePath);
		this.#records = new FileUserData(z.string().optional(), { subdir: 'SkyloftState', backend });
	}

	async getState(): Promise<string | undefined> {
		try {
			const sealed = await this.#records.readOne(id);
			if (sealed) await this.safeStorage.asked;
			return sealed && this.safeStorage.decryptString(Buffer.from(sealed, 'base64'));
		} catch {
			return undefined;
		}
	}

	/** Fulfils when the state, or its absence, is on the disk. */
	setState(state: string | undefined): Promise<unknown> {
		return this.#enqueue(() => this.#write(state)).catch(() => {}); // the user signs in again next time
	}

	/**
	 * Lets one copy of the program at a time renew the tokens, with what is stored by then: an identity provider that gets one of
	 * them twice signs the user out. What the function gives is stored.
	 */
	async renewAlone(renew: (state?: string) => Promise<string | undefined>): Promise<void> {
		const unlock = await waitForLock(`Cloud sign-in in ${this.basePath}`, longestRenewalMS);
		try {
			const renewed = await renew(await this.getState());
			if (renewed !== undefined) await this.setState(renewed);
		} finally {
			unlock?.();
		}
	}

	async #write(state: string | undefined) {
		if (state === undefined) return this.#records.delete(id);
		await this.safeStorage.asked;
		return this.#records.write(id, Buffer.from(this.safeStorage.encryptString(state)).toString('base64'));
	}
}
