/**
 * Types the virtual module that lists each source glyph's SVG paths.
 */
declare module 'virtual:glyph-drawings' {
	const drawings: Record<
		keyof typeof import('./glyph-sources').glyphSources,
		{ d: string; rule?: 'evenodd' | 'nonzero' }[]
	>;
	export default drawings;
}
