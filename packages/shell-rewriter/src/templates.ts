import { template } from '@babel/core';

/** What rewritten code calls, by the names in the templates below. */
export const supportNames = {
	IS_SYNTHETIC: 'isSynthetic',
	LATER: 'later',
	REFUSE: 'refuse',
	READABLE: 'readable',
	CAUGHT: 'caught',
	UNCATCHABLE: 'uncatchable',
	INTERRUPTIONS: 'interruptions',
	GO_ON: 'goOn',
	REPLACE_GLOBAL: 'replaceGlobal',
	REWRITTEN: 'rewritten',
	EVALUATE: 'evaluate',
	CREATE_FUNCTION: 'createFunction',
	LOOP: 'loop',
	RECEIVER: 'receiver',
	COPIED: 'copied',
};
/** What the names in the code begin with. */
export const nameHints = {
	...supportNames,
	VALUE: 'value',
	START: 'start',
	STATE: 'state',
	RESULT: 'result',
	RUN: 'run',
	PROMISE: 'promise',
	ERROR: 'error',
};
export type Name = keyof typeof nameHints;

export const support = template.statements(`
	const NAMES = globalThis[Symbol.for('@@veltosh.support')];
	let VALUE;
`);

/**
 * Runs a function's statements at once as far as they get without waiting. If that is to their end, the caller gets value
 * or error as ever; otherwise a promise that the caller, being rewritten as well, waits for.
 *
 * Nothing is called between an error and its place in RESULT: the stack may be full.
 */
export const ordinaryBody = template.statements(`
	let STATE = 'sync', RESULT;
	const RUN = async () => {
		try {
			BODY;
			RESULT = undefined;
		} catch (ERROR) {
			if (STATE !== 'sync') throw READABLE(ERROR);
			STATE = 'threw';
			RESULT = ERROR;
		} finally {
			if (STATE !== 'threw') STATE = 'returned';
		}
	};
	const PROMISE = RUN();
	if (STATE === 'returned') return RESULT;
	if (STATE === 'threw') throw READABLE(RESULT);
	STATE = 'async';
	return LATER(PROMISE.then(() => RESULT), INSTANCE);
`);

export const otherBody = template.statements('try { BODY; } catch (ERROR) { throw READABLE(ERROR); }');

/** The user's code must neither handle an interruption nor go on after it. */
export const guardedFinally = template.statement(`{
	let RUNS = true;
	try {
		BODY;
	} catch (ERROR) {
		RUNS = !(ERROR && ERROR[UNCATCHABLE]);
		throw ERROR;
	} finally {
		if (RUNS) FINALLY;
	}
}`);

export const loop = template.statement(
	`{
	const RECORD = LOOP(ITEMS);
	try {
		FOR;
	} finally {
		if (RECORD.waits) await RECORD.close();
	}
}`,
	{ allowAwaitOutsideFunction: true },
);

export const eachItem = template.statement(
	`for (let ITEM of ITEMS) {
		if (RECORD.waits) {
			ITEM = await ITEM;
			if (ITEM.done) break;
			ITEM = ITEM.value;
		}
		TAKE;
		BODY;
	}`,
	{ allowAwaitOutsideFunction: true },
);
