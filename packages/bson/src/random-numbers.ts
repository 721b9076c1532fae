/** For tests: numbers from 0 up to a limit that look random and are the same in each run. */
export function randomNumbers(seed: number) {
	let state = seed;
	return (limit: number) => {
		state = (Math.imul(state ^ (state >>> 15), 0x2c1b3c6d) + 0x9e3779b9) | 0;
		return ((state ^ (state >>> 13)) >>> 0) % limit;
	};
}
