import axe from 'axe-core';
import { expect, onTestFinished } from 'vitest';
import { cdp } from 'vitest/browser';

/** Answers the questions of `showConfirmation` without a screen. */
export { showConfirmationsWith } from './confirmations/confirmations';

type SystemTheme = 'dark' | 'light';

const emulate = (value: SystemTheme) =>
	(cdp() as unknown as { send: (method: string, params: object) => Promise<void> }).send('Emulation.setEmulatedMedia', {
		features: [{ name: 'prefers-color-scheme', value }],
	});

/** The page finds this theme in the system until the test ends. */
export async function setSystemTheme(theme: SystemTheme): Promise<void> {
	onTestFinished(() => emulate('light'));
	await emulate(theme);
}

async function findViolations() {
	const { violations } = await axe.run(document.body, { rules: { region: { enabled: false } } });
	return violations.flatMap(({ id, nodes }) => nodes.map(({ html, any }) => `${id}: ${html} ${any[0]?.message}`));
}

/** Expects that everybody can use what the page shows now. What has just appeared may still be fading in. */
export async function expectAccessible(shown: string): Promise<void> {
	await expect.poll(findViolations, { timeout: 10_000, message: shown }).toEqual([]);
}
