import { randomUUID } from 'node:crypto';
import { FileUserData, z } from '@gannet/gannet-user-data';
import { createFileBackend } from '@gannet/gannet-user-data/host';

const userValidator = z.object({ id: z.uuid(), createdAt: z.coerce.date(), lastUsed: z.coerce.date() });

export type User = z.output<typeof userValidator>;

/** One record for each user of this installation; its random id stands for the user in usage statistics. */
export class UserStorage {
	#files: FileUserData<typeof userValidator>;

	constructor(basePath?: string) {
		this.#files = new FileUserData(userValidator, { subdir: 'Users', backend: createFileBackend(basePath) });
	}

	async getOrCreate(id?: string) {
		if (!id) return this.createUser();
		try {
			return await this.getUser(id);
		} catch (error) {
			const isUnusable =
				error instanceof SyntaxError ||
				error instanceof z.ZodError ||
				(error as NodeJS.ErrnoException).code === 'ENOENT';
			if (isUnusable) return this.createUser();
			throw error;
		}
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
		await this.#files.write(user.id, user);
		return this.getUser(user.id);
	}
}
