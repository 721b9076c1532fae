export const ParseMode = { Strict: 'strict', Extended: 'extended', Loose: 'loose' } as const;
export type ParseMode = (typeof ParseMode)[keyof typeof ParseMode];

interface Permissions {
	/** Calls of methods, such as `new Date().getTime()`. */
	allowMethods?: boolean;
	allowComments?: boolean;
}

/** The mode is a preset; what stands beside it counts more. */
export interface ParseOptions extends Permissions {
	mode?: ParseMode;
}

const presets: Record<ParseMode, Permissions> = {
	strict: { allowMethods: false, allowComments: false },
	extended: { allowMethods: true, allowComments: false },
	loose: { allowMethods: true, allowComments: true },
};

export function buildOptions({ mode = ParseMode.Strict, ...own }: ParseOptions = {}): Permissions {
	return { ...presets[mode], ...own };
}
