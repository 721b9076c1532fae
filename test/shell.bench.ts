import type { Benchmark, Comparison } from '@gannet/gannet-bench';
import { startDemoDeployment } from '@gannet/test-deployment/host';
import { startProgram } from './program';

/** From the click that opens a shell to its prompt, in milliseconds. */
async function measurePrompt(): Promise<Comparison> {
	const deployment = await startDemoDeployment();
	const program = await startProgram({ args: [deployment.connectionString] });
	try {
		const window = await program.getWindow();
		const connection = new URL(deployment.connectionString).host;
		await window.getByRole('treeitem', { name: connection, exact: true, expanded: true }).click();
		const button = window.getByTestId('namespace-grid-controls').getByRole('button', { name: 'Open VeltoDB shell' });
		await button.waitFor();
		const start = performance.now();
		await button.click();
		await window.getByTestId('shell').getByText('test').waitFor();
		return { ours: performance.now() - start, beside: 1500 };
	} finally {
		await program.stop();
		await deployment.close();
	}
}

export default [{ name: "a shell's prompt", against: '1.5 s', aim: 1, run: measurePrompt }] satisfies Benchmark[];
