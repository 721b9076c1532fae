// What somebody would see who looks on: a failure on another machine may not happen again here.
import { afterEach } from 'vitest';

afterEach(({ task }) => {
	if (task.result?.state !== 'fail') return;
	// biome-ignore lint/performance/useDomNodeTextContent: line by line, and without what is hidden
	console.log(`The page when the test failed:\n${document.body.innerText}`);
});
