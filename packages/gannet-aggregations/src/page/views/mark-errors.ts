import type { EditorAnnotation } from '@gannet/gannet-editor/page';

/** Marks the places that errors are about, as far as they are about one. */
export const markErrors = (errors: readonly (Error & { index?: number })[]): EditorAnnotation[] =>
	errors.flatMap(({ message, index }) =>
		index === undefined ? [] : [{ message, severity: 'error', from: index, to: index }],
	);
