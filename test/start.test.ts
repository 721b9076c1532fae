import { expect, test } from 'vitest';
import { startProgram } from './program';

test('opens a window', async () => {
	const program = await startProgram();
	const window = await program.getWindow();
	expect(await window.title()).toContain('Gannet');
	await program.stop();
	expect(await program.ended).toBe(0);
});
