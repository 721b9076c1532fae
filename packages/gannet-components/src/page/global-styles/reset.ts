import { injectGlobal } from '@gannet/kit/page';

/** Takes away the browser's own looks, which components don't expect. Called once, before the first render. */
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
	});
}
