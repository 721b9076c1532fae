/** The bundler turns such an import into a data address. */
declare module '*.png?inline' {
	const address: string;
	export default address;
}
