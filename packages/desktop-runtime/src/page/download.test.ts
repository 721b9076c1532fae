/*
 * Reads the name that downloadFile gives its link, with the click replaced so that nothing is
 * downloaded.
 */
import { expect, test, vi } from 'vitest';
import { downloadFile } from '.';

test('a file that is saved keeps its name, or as much of it as a file system takes', () => {
	const names: string[] = [];
	const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
		names.push(this.download);
	});
	// The long stem takes 360 bytes in UTF-8, yet the ending must survive.
	for (const name of ['a.b.json', `${'ü🛒'.repeat(60)}.json`]) downloadFile(name, new Blob([]));
	click.mockRestore();
	// 37 times six bytes, and two of the next six.
	expect(names).toEqual(['a.b.json', `${'ü🛒'.repeat(37)}ü.json`]);
});
