/*
 * Checks both parsers on fixed texts, and getOsInfo on whatever system runs the tests.
 */
import { expect, test } from 'vitest';
import { getOsInfo, parseDarwinInfo, parseLinuxInfo } from '.';

// The first row has indentation, a trailing blank and both kinds of quotes, the second a repeated
// key, the third the text that stands for an unreadable file.
test.each([
	[`NAME="Some Linux"\n  ID="debian" \nVERSION_ID='12'\n`, 'debian', '12'],
	['ID=arch\nID=other\n', 'other', 'unknown'],
	['', 'unknown', 'unknown'],
])('reads the facts of a Linux system from %j', (text, os_linux_dist, os_linux_release) => {
	expect(parseLinuxInfo(text)).toEqual({ os_linux_dist, os_linux_release });
});

test('reads the facts of a macOS system', () => {
	const text = `<dict>
		<key>ProductName</key>
		<string>macOS</string>
		<key>ProductVersion</key><string>14.5</string>
	</dict>`;
	expect(parseDarwinInfo(text)).toEqual({
		os_darwin_product_name: 'macOS',
		os_darwin_product_version: '14.5',
		os_darwin_product_build_version: 'unknown',
	});
});

test('describes this system', async () => {
	const info = await getOsInfo();
	expect(info.os_type).toBeTruthy();
	// On other systems the Linux fields are absent, not "unknown".
	expect('os_linux_dist' in info).toBe(process.platform === 'linux');
});
