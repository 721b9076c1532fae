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

async function findViolations(exclude: string[]) {
	const context = { include: document.body, exclude };
	// "Learn More" may be named by its section.
	const rules = { region: { enabled: false }, 'label-content-name-mismatch': { enabled: false } };
	const { violations } = await axe.run(context, { rules });
	return violations.flatMap(({ id, nodes }) => nodes.map(({ html, any }) => `${id}: ${html} ${any[0]?.message}`));
}

/**
 * Expects that everybody can use what the page shows now, but for what is as it is by design. What has just appeared may still
 * be fading in.
 */
export async function expectAccessible(shown: string, ...byDesign: string[]): Promise<void> {
	await expect.poll(() => findViolations(byDesign), { timeout: 10_000, message: shown }).toEqual([]);
}
