/** A set of code points that knows each by one bit. */
class CodePoints {
	constructor(private readonly bits: Uint8Array) {}

	has(codePoint: number): boolean {
		return ((this.bits[codePoint >> 3] ?? 0) & (1 << (codePoint & 7))) !== 0;
	}
}

/** The tables of one block: each is a length in four bytes, highest first, and that many bytes of bits. */
export function createMemoryCodePoints(block: Uint8Array) {
	const view = new DataView(block.buffer, block.byteOffset, block.byteLength);
	let position = 0;
	const read = () => {
		const start = position + 4;
		position = start + view.getUint32(position);
		return new CodePoints(block.subarray(start, position));
	};
	return {
		unassigned_code_points: read(),
		commonly_mapped_to_nothing: read(),
		non_ASCII_space_characters: read(),
		prohibited_characters: read(),
		bidirectional_r_al: read(),
		bidirectional_l: read(),
	};
}

/** Makes the block from runs: the tables are long and their code points lie close together. */
export function expand(tables: readonly string[]): Uint8Array {
	const parts = tables.flatMap(table => {
		const runs = table.split(' ').map(run => Number.parseInt(run, 36));
		const bits = new Uint8Array((runs.reduce((sum, run) => sum + run, 0) + 7) >> 3);
		let codePoint = 0;
		runs.forEach((run, index) => {
			if (index % 2) setBits(bits, codePoint, codePoint + run);
			codePoint += run;
		});
		const length = new Uint8Array(4);
		new DataView(length.buffer).setUint32(0, bits.length);
		return [length, bits];
	});
	const block = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
	let position = 0;
	for (const part of parts) {
		block.set(part, position);
		position += part.length;
	}
	return block;
}

function setBits(bits: Uint8Array, start: number, end: number): void {
	while (start < end) {
		if (start % 8 === 0 && end - start >= 8) {
			bits.fill(0xff, start >> 3, end >> 3);
			start = end & ~7;
		} else {
			bits[start >> 3] = (bits[start >> 3] as number) | (1 << (start & 7));
			start++;
		}
	}
}
