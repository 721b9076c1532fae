import type { Document } from '@gannet/bson';

/** What a test does to the next commands of a name. */
export interface Disturbance {
	/** How many of them; one unless given. */
	times?: number;
	/** Before anything else happens: milliseconds, or a promise that the test keeps when it likes. */
	delay?: number | Promise<unknown>;
	/** Refuses the command with this reply: `code`, `errmsg`, and also `codeName`, `errorLabels`, `errInfo`. */
	error?: Document & { code: number; errmsg: string };
	/** Gives this reply instead of running the command, which the deployment then needn't know. */
	answer?: Document;
	/** Holds the reply back. What the command has done can be seen by then, such as an index that is still being built. */
	answerAfter?: Promise<unknown>;
	/** Fields that are added to the reply of the command, which runs: `writeConcernError`. */
	reply?: Document;
	/** Closes the connection instead of running the command, or instead of sending its reply. */
	close?: 'before' | 'after';
}

export interface ReceivedCommand {
	name: string;
	database: string;
	command: Document;
	/** The connection that it came over. */
	connectionId: number;
	/** The address of the server that it came to. */
	server: string;
	/** The whole message: a decoded command has lost the order of names that look like numbers. */
	bytes: Uint8Array;
}
