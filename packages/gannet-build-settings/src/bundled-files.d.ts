/** The build puts the picture into the program as a data address. */
declare module '*.png?inline' {
	const address: string;
	export default address;
}

/** The build puts the file into the program as text. */
declare module '*?raw' {
	const text: string;
	export default text;
}
