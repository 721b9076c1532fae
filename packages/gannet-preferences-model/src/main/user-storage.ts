import { randomUUID } from 'node:crypto';
import { FileUserData, invalidPathCode, keepForeignFields, z } from '@gannet/gannet-user-data';
import { createFileBackend } from '@gannet/gannet-user-data/host';

const userValidator = keepForeignFields(
	z.object({ id: z.uuid(), createdAt: z.coerce.date(), lastUsed: z.coerce.date() }),
);

export type User = z.output<typeof userValidator>;

/** There is no such record, it is damaged, or the id can't be that of one. */
const isUnusable = (error: unknown) =>
	error instanceof SyntaxError ||
	error instanceof z.ZodError ||
	['ENOENT', invalidPathCode].includes((error as NodeJS.ErrnoException).code ?? '');

/** One record for each user of this installation; its random id stands for the user in usage statistics. */
export class UserStorage {
	#files: FileUserData<typeof userValidator>;

	constructor(basePath?: string) {
		this.#files = new FileUserData(userValidator, { subdir: 'Users', backend: createFileBackend(basePath) });
	}

	/** The first of these users that there is, or a new one */
	async getOrCreate(...ids: (string | undefined)[]) {
		for (const id of ids) {
			if (!id) continue;
			try {
				return await this.getUser(id);
			} catch (error) {
				if (!isUnusable(error)) throw error;
			}
		}
		return this.createUser();
	}

	getUser(id: string) {
		return this.#files.readOne(id, { ignoreErrors: false });
	}

	createUser() {
		const now = new Date();
		return this.writeUser({ id: randomUUID(), createdAt: now, lastUsed: now });
	}

	async updateUser(id: string, changes: Partial<User>) {
		return this.writeUser({ ...(await this.getUser(id)), ...changes });
	}

	async writeUser(user: User) {
		await this.#files.write(user.id, user, { ignoreErrors: false });
		return this.getUser(user.id);
	}
}
