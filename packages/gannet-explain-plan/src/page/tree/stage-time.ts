const units = [
	{ unit: 'h', milliseconds: 3_600_000 },
	{ unit: 'min', milliseconds: 60_000 },
	{ unit: 's', milliseconds: 1000 },
];

/** A duration in the largest unit that it fills: 1500 ms are "1.5" and "s". */
export function formatStageTime(time: number): { value: string; unit: string } {
	const { unit, milliseconds } = units.find(({ milliseconds }) => time >= milliseconds) ?? {
		unit: 'ms',
		milliseconds: 1,
	};
	const count = time / milliseconds;
	return { value: Number.isInteger(count) ? String(count) : count.toFixed(1), unit };
}
