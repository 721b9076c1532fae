import { bootRecord } from '@gannet/desktop-runtime';
import { type CueName, isCueVisited, isSameCue, markCueAsVisited } from './guide-cue-storage';

export interface Cue extends CueName {
	/** Its place in its group, from 1. */
	step: number;
}

interface CueState {
	isIntersecting: boolean;
	isVisited: boolean;
}

/** How many steps each group has. The cues of a group show only when all of them are in the window. */
export const guideCueGroups = new Map<string, number>();

function cueError(name: string, message: string) {
	const error = new Error(message);
	error.name = name;
	return error;
}

/**
 * Decides which of all cues in the window shows. The event "show-cue" names it in its detail; every other cue is to
 * close then.
 */
export class GuideCueManager extends EventTarget {
	/**
	 * In the order in which they were added. Several elements may have the same cue without a group, such as each badge of
	 * a kind: it shows at one of them.
	 */
	#cues = new Map<Cue, CueState>();
	#activeGroupId: string | undefined;
	#activeCue: Cue | undefined;

	/** Its element counts as in sight until `onCueIntersectionChange` says otherwise, so that a group begins with step 1. */
	addCue(cue: Cue) {
		if (bootRecord?.environment.DISABLE_GUIDE_CUES === 'true') return;
		if (cue.groupId) {
			if (this.#cuesOf(cue.groupId).some(other => isSameCue(other, cue))) {
				console.warn(`The Cue ${cue.cueId} is already added.`);
				return;
			}
			this.#checkStep(cue.groupId, cue.step);
		}
		this.#cues.set(cue, { isIntersecting: true, isVisited: isCueVisited(cue) });
		if (!this.#activeCue) this.onNext();
	}

	removeCue(cue: Cue) {
		this.#cues.delete(cue);
		if (this.#activeCue === cue) this.#activeCue = undefined;
	}

	/** Gives the next cue its turn. */
	onNext() {
		this.#activeCue = this.#findNext();
		this.#activeGroupId = this.#activeCue?.groupId;
		if (this.#activeCue) this.dispatchEvent(new CustomEvent<Cue>('show-cue', { detail: this.#activeCue }));
	}

	onCueIntersectionChange(isIntersecting: boolean, cue: Cue) {
		const state = this.#cues.get(cue);
		if (!state || state.isIntersecting === isIntersecting) return;
		state.isIntersecting = isIntersecting;
		if (isIntersecting ? !this.#activeCue : this.#activeCue === cue) this.onNext();
	}

	getCountOfSteps(groupId?: string): number {
		return (groupId && this.#cuesOf(groupId).length) || 1;
	}

	/** The user has seen the cue: it never shows again. */
	markCueAsVisited(name: CueName) {
		for (const [cue, state] of this.#cues) if (isSameCue(cue, name)) state.isVisited = true;
		markCueAsVisited(name);
		this.#activeCue = undefined;
	}

	markGroupAsVisited(groupId: string) {
		if (this.#isComplete(groupId)) for (const cue of this.#cuesOf(groupId)) this.markCueAsVisited(cue);
		this.#activeGroupId = undefined;
		this.#activeCue = undefined;
	}

	markAllCuesAsVisited() {
		const cues = [...this.#cues.keys()];
		for (const cue of cues) if (!cue.groupId) this.markCueAsVisited(cue);
		for (const groupId of new Set(cues.map(cue => cue.groupId))) if (groupId) this.markGroupAsVisited(groupId);
	}

	#cuesOf = (groupId: string) => [...this.#cues.keys()].filter(cue => cue.groupId === groupId);
	#isComplete = (groupId: string) => this.#cuesOf(groupId).length === guideCueGroups.get(groupId);

	#checkStep(groupId: string, step: number) {
		const steps = guideCueGroups.get(groupId);
		if (steps === undefined) throw cueError('UnregisteredGroup', `Group ${groupId} not registered.`);
		const cues = this.#cuesOf(groupId);
		if (cues.length >= steps)
			throw cueError('GroupStepsComplete', `Group ${groupId} has already ${steps} step(s). Can not add another one.`);
		if (step > steps)
			throw cueError(
				'InvalidCueStep',
				`Group ${groupId} has only ${steps} steps. Can not add another with step:${step}.`,
			);
		if (cues.some(cue => cue.step === step))
			throw cueError('DuplicateCueStep', `Group ${groupId} already has Cue with step ${step} registered.`);
	}

	#findNext(): Cue | undefined {
		const canShow = (cue: Cue) => {
			const state = this.#cues.get(cue);
			return state?.isIntersecting && !state.isVisited;
		};
		const findInGroup = (groupId: string) =>
			this.#isComplete(groupId)
				? this.#cuesOf(groupId)
						.sort((one, other) => one.step - other.step)
						.find(canShow)
				: undefined;
		const next = this.#activeGroupId && findInGroup(this.#activeGroupId);
		if (next) return next;
		for (const cue of this.#cues.keys()) {
			const found = cue.groupId ? findInGroup(cue.groupId) : canShow(cue) && cue;
			if (found) return found;
		}
	}
}

export const guideCueManager = new GuideCueManager();
