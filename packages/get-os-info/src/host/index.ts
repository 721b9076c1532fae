/*
 * Describes the running system in flat fields: `node:os` supplies four on each platform, and Linux
 * and macOS add what their own version file says. getOsInfo picks the file, and a parser that does
 * no I/O turns its text into fields, so both parsers can run on any text. A file that can't be
 * read counts as empty text, for which the parsers give "unknown".
 */
import { readFile } from 'node:fs/promises';
import os from 'node:os';

interface OsInfo {
	os_type: string;
	os_version: string;
	os_arch: string;
	os_release: string;
	os_linux_dist?: string;
	os_linux_release?: string;
	os_darwin_product_name?: string;
	os_darwin_product_version?: string;
	os_darwin_product_build_version?: string;
}

/** Facts about the operating system. What it doesn't tell is "unknown". */
export async function getOsInfo(): Promise<OsInfo> {
	const common = { os_type: os.type(), os_version: os.version(), os_arch: os.arch(), os_release: os.release() };
	switch (process.platform) {
		case 'linux':
			return { ...common, ...parseLinuxInfo(await readIfPossible('/etc/os-release')) };
		case 'darwin':
			return {
				...common,
				...parseDarwinInfo(await readIfPossible('/System/Library/CoreServices/SystemVersion.plist')),
			};
		default:
			return common;
	}
}

const readIfPossible = (path: string) => readFile(path, 'utf8').catch(() => '');

export function parseLinuxInfo(text: string) {
	const values = new Map<string, string>();
	for (const line of text.split('\n')) {
		const [key = '', value = ''] = line.trim().split('=');
		// Strips one quote at either end. A key that comes twice keeps its last value.
		values.set(key, value.replace(/^["']|["']$/g, ''));
	}
	// `||` also turns an empty value, as in `ID=`, into "unknown".
	return {
		os_linux_dist: values.get('ID') || 'unknown',
		os_linux_release: values.get('VERSION_ID') || 'unknown',
	};
}

export function parseDarwinInfo(text: string) {
	// Key and value need at least one character each, so no value is empty and `??` is enough
	// below.
	const pairs = text.matchAll(/<key>([^<]+)<\/key>\s*<string>([^<]+)<\/string>/g);
	const values = new Map(Array.from(pairs, ([, key, value]) => [key, value]));
	return {
		os_darwin_product_name: values.get('ProductName') ?? 'unknown',
		os_darwin_product_version: values.get('ProductVersion') ?? 'unknown',
		os_darwin_product_build_version: values.get('ProductBuildVersion') ?? 'unknown',
	};
}
