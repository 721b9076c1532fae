import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { startDemoDeployment } from '@gannet/test-deployment/host';

// The deployment works in this process, so that Gannet has its own for itself, as it has on any other deployment.
const { connectionString } = await startDemoDeployment();
const program = join(import.meta.dirname, 'main.js');
// Whoever tries Gannet out wants to see the data, not the greeting.
const args = ['--showedNetworkOptIn', connectionString, ...process.argv.slice(2)];
const gannet = spawn(process.execPath, [program, ...args], { stdio: 'inherit' });
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
	process.on(signal, () => {
		// Windows knows no signals: it would end Gannet at once, which has heard of Ctrl+C from the terminal itself.
		if (process.platform !== 'win32') gannet.kill(signal);
	});
gannet.on('close', code => process.exit(code ?? 1));
