// A screen for programs that open windows, where the machine has none.
import { spawn } from 'node:child_process';

/** Starts Xvfb unless there is a display, points DISPLAY to it, and gives the function that ends it. */
export async function startDisplay() {
	if (process.platform !== 'linux' || process.env.DISPLAY) return () => {};
	const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'], {
		stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
	});
	const display = await new Promise((resolve, reject) => {
		server.stdio[3].once('data', text => resolve(String(text).trim()));
		server.once('error', reject).once('exit', code => reject(new Error(`Xvfb ended with code ${code}`)));
	});
	process.env.DISPLAY = `:${display}`;
	return () => {
		delete process.env.DISPLAY;
		server.removeAllListeners('exit');
		server.kill();
	};
}
