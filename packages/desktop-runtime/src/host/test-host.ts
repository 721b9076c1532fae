// The host of the windows that the runtime's own tests open.
import { openHost } from '@gannet/desktop-runtime/host';
import { serve } from '@gannet/ferrule-ipc';
import { testServiceName } from '../test-service';

openHost(
	async () => page =>
		serve(page, testServiceName, {
			echo: async bytes => bytes,
			async stream(pieces) {
				return (async function* () {
					for (let i = 0; i < pieces; i++) yield new Uint8Array(2 ** 20).fill(i);
				})();
			},
			crash: async () => process.exit(3),
		}),
);
