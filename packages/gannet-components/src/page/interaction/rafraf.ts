/** Calls back in the frame after the next, when what was rendered now is painted. */
export function rafraf(callback: (time: number) => void): () => void {
	let isCancelled = false;
	requestAnimationFrame(() =>
		requestAnimationFrame(time => {
			if (!isCancelled) callback(time);
		}),
	);
	return () => {
		isCancelled = true;
	};
}
