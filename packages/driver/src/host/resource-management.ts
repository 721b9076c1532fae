/*
 * Gives clients, sessions, cursors and change streams an async dispose method that closes or ends
 * them.
 */
import { ChangeStream } from './change-stream';
import { VeltoClient } from './client';
import { AbstractCursor } from './cursor/abstract-cursor';
import { ClientSession } from './session';

type Disposable = { [Symbol.asyncDispose]?: () => Promise<void> };

/** Lets `await using` end the objects of a class. */
export function configureResourceManagement<T extends object>(
	target: { prototype: T },
	dispose: (instance: T) => Promise<void>,
): void {
	// Keeps a method that is there already, so a second call changes nothing. It has to be a
	// `function`: an arrow would not get the instance as `this`.
	(target.prototype as Disposable)[Symbol.asyncDispose] ??= function (this: unknown) {
		return dispose(this as T);
	};
}

export function configureExplicitResourceManagement(): void {
	configureResourceManagement(VeltoClient, client => client.close());
	configureResourceManagement(ClientSession, session => session.endSession());
	configureResourceManagement(AbstractCursor, cursor => cursor.close());
	configureResourceManagement(ChangeStream, stream => stream.close());
}
