import createEmotion from '@emotion/css/create-instance';

/**
 * The one style engine of the window. Kit and product share it, because `cx` merges only classes of its own instance.
 * Its rules stand at the start of the head, so that any other style sheet wins at equal specificity.
 */
export const styleInstance = createEmotion({
	key: 'palisade-ui',
	prepend: true,
	nonce: 'palisade',
	stylisPlugins: [], // else each rule would get the prefixes that older browsers need
});

export const { css, cx, keyframes, injectGlobal, merge, flush, hydrate, sheet, cache, getRegisteredStyles } =
	styleInstance;
