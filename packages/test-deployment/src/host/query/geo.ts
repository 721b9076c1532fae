export function compileGeoTest(_operator: string, _argument: unknown, _siblings: unknown): (value: unknown) => boolean {
	throw new Error('later');
}
