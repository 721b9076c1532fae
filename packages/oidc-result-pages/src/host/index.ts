import type { RedirectServerRequest } from '@gannet/veltodb-oidc-plugin/host';
import { getStaticPage } from './pages';

interface PageOptions {
	productName: string;
	productDocsLink: string;
}

/** Answers the browser that comes back from a sign-in, or that is on its way there. */
export function oidcServerRequestHandler(options: PageOptions, request: RedirectServerRequest): void {
	const { res, result, status, location, error, errorDescription, errorURI } = request;
	res.statusCode = status;
	if (result === 'redirecting') {
		res.setHeader('Location', location as string);
		res.end();
		return;
	}
	res.setHeader('Content-Security-Policy', "default-src 'self'; style-src 'unsafe-inline'");
	res.setHeader('Content-Type', 'text/html; charset=utf-8');
	const { productName, productDocsLink } = options;
	const product = { productDocsLink, productName };
	if (result === 'accepted') {
		res.end(getStaticPage('OIDCAcceptedPage', product));
	} else if (result === 'rejected') {
		// The page links to it, and an address from outside may be anything, also a script.
		const webAddress = errorURI && /^https?:/i.test(errorURI) ? errorURI : undefined;
		res.end(getStaticPage('OIDCErrorPage', { ...product, error, errorDescription, errorURI: webAddress }));
	} else {
		res.end(getStaticPage('OIDCNotFoundPage', product));
	}
}
