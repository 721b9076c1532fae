import type { DesktopRuntime } from '@gannet/desktop-runtime/main';
import { expect, test, vi } from 'vitest';
import { handleUncaughtException } from './unexpected-errors';

test('the user quits or copies the error; a copy that fails is no further error', async () => {
	const printed = vi.spyOn(console, 'error').mockReturnValue();
	const runtime = {
		name: 'Gannet',
		version: '1.2.3',
		showMessageBox: vi.fn().mockResolvedValueOnce({ button: 1 }).mockResolvedValueOnce({ button: 0 }),
		writeClipboard: vi.fn().mockRejectedValue(new Error('No window is open')),
		quit: vi.fn(),
	};
	await handleUncaughtException(runtime as unknown as DesktopRuntime, new Error('broken'));
	const [text] = runtime.writeClipboard.mock.calls[0] as [string];
	expect(text).toMatch(/^Gannet has encountered an unexpected error\nError: broken\n/);
	expect(text).not.toContain('node:');
	expect(runtime.quit).not.toHaveBeenCalled();

	await handleUncaughtException(runtime as unknown as DesktopRuntime, 'only a text');
	expect(runtime.quit).toHaveBeenCalledOnce();
	printed.mockRestore();
});
