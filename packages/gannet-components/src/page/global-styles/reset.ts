import { injectGlobal } from '@gannet/kit/page';

/** Shadows and grounds, by which components show what has the focus and what is chosen, aren't drawn in high contrast. */
const highContrast = {
	':focus-visible, [role=option][aria-selected=true]': {
		outline: '2px solid Highlight !important',
		outlineOffset: '-2px !important',
	},
	// These fields are drawn by the element behind them.
	':is([type=checkbox], [type=radio]):focus-visible + *': { outline: '2px solid Highlight', outlineOffset: 2 },
	'[role=tab][aria-selected=true]': { textDecoration: 'underline !important' },
	'[role=switch][aria-checked=true]': { backgroundColor: 'Highlight !important' },
	'[role=dialog], [role=tooltip]': { outline: '1px solid' },
	// Components disable by this attribute, which the browser doesn't grey.
	'[aria-disabled=true], [aria-disabled=true] *': { color: 'GrayText !important', borderColor: 'GrayText !important' },
};

/**
 * Takes away the browser's own looks, which components don't expect, and sees to what users have asked of their system.
 * Called once, before the first render.
 */
export function resetGlobalCSS(): void {
	injectGlobal({
		'ol, ul': { listStyle: 'none' },
		'*, *::before, *::after': {
			boxSizing: 'border-box',
			WebkitFontSmoothing: 'antialiased',
		},
		'input, button, select, optgroup, textarea': {
			margin: 0,
			fontFamily: 'inherit',
			fontSize: 'inherit',
			lineHeight: 'inherit',
			color: 'inherit',
		},
		'html, body, fieldset, ol, ul, dl, dt, dd': { margin: 0, padding: 0, border: 0 },
		'blockquote, q': { quotes: 'none' },
		table: { borderCollapse: 'collapse', borderSpacing: 0 },
		'@media (forced-colors: active)': highContrast,
		'@media (prefers-reduced-motion: reduce)': {
			'*, *::before, *::after': { transition: 'none !important' },
		},
	});
}
