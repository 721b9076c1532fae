const longestMB = 10;

/** Limits the length of an answer: servers name their identity provider, and both may be strangers. */
export function limitAnswer(response: Response): Response {
	let size = 0;
	const counter = new TransformStream<Uint8Array, Uint8Array>({
		transform(chunk, controller) {
			size += chunk.length;
			if (size > longestMB * 2 ** 20) throw new Error(`The answer is longer than ${longestMB} MB`);
			controller.enqueue(chunk);
		},
	});
	return new Response(response.body?.pipeThrough(counter), response);
}
