/*
 * Checks that the program starts, shows its window and exits with code 0 although `TMPDIR` names a
 * missing folder.
 */
import { expect, test } from 'vitest';
import { startProgram } from './program';

test('opens a window, also from a terminal that has outlived its folder for temporary files', async () => {
	const program = await startProgram({ env: { TMPDIR: '/nowhere' } });
	const window = await program.getWindow();
	expect(await window.title()).toContain('Gannet');
	await program.stop();
	expect(await program.ended).toBe(0);
});
