import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TestWindow, type TestWindowProps } from './test-window';

/** Shows real tabs that are connected to a fake deployment, for tests of what stands in them. */
export async function renderTestWindow(props: TestWindowProps) {
	await page.viewport(1200, 800);
	return render(<TestWindow {...props} />);
}
