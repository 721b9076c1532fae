/** Gives what writes shares, in percent, no more exactly than the largest of them needs. */
export function createPercentFormat(largest: number): (share: number, isLegend?: boolean) => string {
	const reference = largest > 1 ? Math.round(largest) : Number(largest.toPrecision(1));
	const decimals = String(reference).split('.')[1]?.length ?? 0;
	return (share, isLegend = false) => {
		if (share === largest) return `${reference}%`;
		if (share > 1 && !isLegend) return `${Number(share.toFixed(decimals))}%`;
		return `${Number(((share / largest) * reference).toFixed(decimals + 1))}%`;
	};
}
