export interface PageOptions {
	productName: string;
	productDocsLink: string;
}

interface Rejection {
	error?: string;
	errorDescription?: string;
	errorURI?: string;
}

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#039;' };
const escapeHtml = (text: string) => text.replace(/[&<>"']/g, character => entities[character] as string);

/** An address from outside may be anything, also a script. */
const link = (url: string, text = url) =>
	/^https?:/i.test(url) ? `<a href="${escapeHtml(url)}">${escapeHtml(text)}</a>` : escapeHtml(url);

const style = `
	:root { color-scheme: light dark; }
	body {
		min-height: 100vh; margin: 0; display: grid; place-content: center;
		font: 16px/1.5 system-ui, sans-serif; background: light-dark(#f9fbfa, #112733); color: light-dark(#1c2d38, #e8edeb);
	}
	main {
		max-width: 32rem; margin: 1rem; padding: 2rem; border-radius: 1rem;
		background: light-dark(#fff, #1c2d38); box-shadow: 0 4px 24px #0002;
	}
	h1 { margin: 0 0 1rem; font-size: 1.5rem; line-height: 1.25; }
	p, dl { margin: 1rem 0 0; }
	dt { font-weight: 600; }
	dd { margin: 0 0 0.5rem; overflow-wrap: anywhere; }
	a { color: light-dark(#016bf8, #83dbb3); }`;

const renderPage = ({ productName, productDocsLink }: PageOptions, title: string, content: string) => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title} · ${escapeHtml(productName)}</title>
<style>${style}
</style>
<main>
	<h1>${title}</h1>
	${content}
	<p>${link(productDocsLink, `${productName} documentation`)}</p>
</main>
</html>
`;

export const renderAccepted = (options: PageOptions) =>
	renderPage(
		options,
		'You are signed in',
		`<p>You can close this page and go back to ${escapeHtml(options.productName)}.</p>`,
	);

export const renderNotFound = (options: PageOptions) =>
	renderPage(
		options,
		'There is nothing here',
		`<p>This address belongs to a sign-in of ${escapeHtml(options.productName)}, but leads nowhere.</p>`,
	);

export function renderRejected(options: PageOptions, { error, errorDescription, errorURI }: Rejection) {
	const facts = [
		error && `<dt>Error</dt><dd>${escapeHtml(error)}</dd>`,
		errorDescription && `<dt>Details</dt><dd>${escapeHtml(errorDescription)}</dd>`,
		errorURI && `<dt>More information</dt><dd>${link(errorURI)}</dd>`,
	].filter(Boolean);
	const list = facts.length ? `\n\t<dl>${facts.join('')}</dl>` : '';
	const advice = `<p>Go back to ${escapeHtml(options.productName)} to try again.</p>`;
	return renderPage(options, 'The sign-in failed', advice + list);
}
