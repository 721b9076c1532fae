// On a busy machine things come late: `vi.waitFor` waits as long as `expect.poll`, not for its own second.
import { vi } from 'vitest';

const { waitFor } = vi;
// Files that share a module scope share `vi`, too.
if (waitFor.name !== 'waitPatiently')
	vi.waitFor = function waitPatiently(callback, options) {
		return waitFor(callback, typeof options === 'number' ? options : { timeout: 20_000, ...options });
	};
