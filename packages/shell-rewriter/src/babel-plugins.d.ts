/**
 * Types the default exports of two Babel plugins as `PluginTarget`, which `transformSync` takes.
 */
declare module '@babel/plugin-transform-destructuring' {
	const plugin: import('@babel/core').PluginTarget;
	export default plugin;
}

declare module '@babel/plugin-transform-parameters' {
	const plugin: import('@babel/core').PluginTarget;
	export default plugin;
}
