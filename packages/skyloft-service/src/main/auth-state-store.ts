import type { SafeStorage } from '@gannet/desktop-runtime/main';
import { type FileBackend, FileUserData, z } from '@gannet/gannet-user-data';

const id = 'SkyloftPluginState';

/** Keeps the tokens between two runs, sealed with the key of the system's keyring. Without a keyring nothing is kept. */
export class SkyloftAuthStateStore {
	readonly #records: FileUserData<z.ZodOptional<z.ZodString>>;
	/** The latest change; the next one waits for it. */
	#change: Promise<unknown> = Promise.resolve();

	constructor(
		private readonly safeStorage: Pick<SafeStorage, 'encryptString' | 'decryptString'>,
		backend: FileBackend,
	) {
		this.#records = new FileUserData(z.string().optional(), { subdir: 'SkyloftState', backend });
	}

	async getState(): Promise<string | undefined> {
		try {
			const sealed = await this.#records.readOne(id);
			return sealed && this.safeStorage.decryptString(Buffer.from(sealed, 'base64'));
		} catch {
			return undefined;
		}
	}

	/** Fulfils when the state, or its absence, is on the disk. */
	setState(state: string | undefined): Promise<unknown> {
		this.#change = this.#change.then(() => this.#write(state)).catch(() => {}); // the user signs in again next time
		return this.#change;
	}

	#write(state: string | undefined) {
		if (state === undefined) return this.#records.delete(id);
		return this.#records.write(id, Buffer.from(this.safeStorage.encryptString(state)).toString('base64'));
	}
}
