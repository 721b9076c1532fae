/// <reference types="vite/client" />
import type { ComponentType } from 'react';

/** What a `NAME.gallery.tsx` exports: one component for each title. */
export type Stories = Record<string, ComponentType>;

const files = import.meta.glob<{ default: Stories }>('../packages/*/src/page/**/*.gallery.tsx');

/** Every gallery file by the name it goes by in the address, such as "kit/button". */
export const groups = Object.fromEntries(
	Object.entries(files).map(([path, load]) => {
		const [, , name, ...rest] = path.split('/');
		return [`${name}/${rest.at(-1)?.replace('.gallery.tsx', '')}`, load] as const;
	}),
);
