/*
 * Lets scripts read and change settings that live behind the evaluationListener of the instance
 * state. Its methods are optional: without them, keys and values come from the defaults of
 * ShellUserConfig, and changes are refused. set and reset report a refusal in the text they
 * return; only a key that isn't a string makes them throw by their own check.
 */
import { asPrintable } from './framework/markers';
import { registerClass } from './framework/register-class';
import { ShellApiClass } from './framework/shell-classes';
import { assertArgsDefinedType } from './helpers/arguments';
import { ShellUserConfig } from './user-config';

/**
 * Spread from a fresh instance, so a field added to ShellUserConfig turns up here by itself.
 */
const defaults: Readonly<Record<string, unknown>> = Object.freeze({ ...new ShellUserConfig() });

/** The settings of a shell. The program around it keeps them. */
export class ShellConfig extends ShellApiClass {
	/**
	 * Reads all values side by side; one failing read fails the whole.
	 */
	override async [asPrintable](): Promise<unknown> {
		const keys = await this._allKeys();
		return Object.fromEntries(await Promise.all(keys.map(async key => [key, await this._get(key)])));
	}

	async _allKeys(): Promise<string[]> {
		return (await this._instanceState.evaluationListener.listConfigOptions?.()) ?? Object.keys(defaults);
	}

	async _get(key: string): Promise<unknown> {
		const value = await this._instanceState.evaluationListener.getConfig?.(key);
		// A null from the listener also gives way to the default. hasOwn keeps a key like
		// "toString" from finding an inherited member.
		return value ?? (Object.hasOwn(defaults, key) ? defaults[key] : undefined);
	}

	async set(key: string, value: unknown): Promise<string> {
		assertArgsDefinedType([key], ['string'], 'config.set');
		const { evaluationListener } = this._instanceState;
		const notAvailable = `Option "${key}" is not available in this environment`;
		if (!(await this._allKeys()).includes(key)) return notAvailable;
		const fault = await evaluationListener.validateConfig?.(key, value);
		// A listener without validateConfig leaves fault undefined, and the value goes on to
		// setConfig.
		if (fault) return `Cannot set option "${key}": ${fault}`;
		const answer = await evaluationListener.setConfig?.(key, value);
		// Anything but "success" is a refusal, also the undefined of a listener without setConfig.
		return answer === 'success' ? `Setting "${key}" has been changed` : notAvailable;
	}

	async get(key: string): Promise<unknown> {
		assertArgsDefinedType([key], ['string'], 'config.get');
		return this._get(key);
	}

	async reset(key: string): Promise<string> {
		assertArgsDefinedType([key], ['string'], 'config.reset');
		const answer = await this._instanceState.evaluationListener.resetConfig?.(key);
		return answer === 'success'
			? `Setting "${key}" has been reset to its default value`
			: `Option "${key}" cannot be changed in this environment`;
	}
}
registerClass(ShellConfig, {
	name: 'ShellConfig',
	methods: {
		set: { returnsPromise: true },
		get: { returnsPromise: true },
		reset: { returnsPromise: true },
	},
});
