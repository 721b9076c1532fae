import { isIPv4, isIPv6 } from 'node:net';

/** The 4 or 16 bytes of an address. */
export function ipToBytes(address: string): number[] {
	if (isIPv4(address)) return address.split('.').map(Number);
	if (!isIPv6(address)) throw new Error(`Error parsing IP: ${address}`);
	// The URL parser writes an address as groups, of which only the longest row of zeros is left out.
	const [plain = ''] = address.split('%');
	const [head = [], tail = []] = new URL(`http://[${plain}]`).hostname
		.slice(1, -1)
		.split('::')
		.map(part => part.split(':').filter(Boolean));
	const zeros = Array(8 - head.length - tail.length).fill('0');
	return [...head, ...zeros, ...tail].flatMap(group => {
		const value = Number.parseInt(group, 16);
		return [value >> 8, value & 255];
	});
}
