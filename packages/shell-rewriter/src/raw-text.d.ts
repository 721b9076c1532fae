/** A script that the build puts into the program as text */
declare module '*.js?raw' {
	const text: string;
	export default text;
}
