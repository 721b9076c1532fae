import type { RedirectServerRequest } from '@gannet/veltodb-oidc-plugin/host';
import { type PageOptions, renderAccepted, renderNotFound, renderRejected } from './pages';

/** Answers the browser that comes back from a sign-in, or that is on its way there. */
export function oidcServerRequestHandler(options: PageOptions, request: RedirectServerRequest): void {
	const { res, result, status, location } = request;
	res.statusCode = status;
	if (result === 'redirecting') {
		res.setHeader('Location', location as string);
		res.end();
		return;
	}
	res.setHeader('Content-Security-Policy', "default-src 'self'; style-src 'unsafe-inline'");
	res.setHeader('Content-Type', 'text/html; charset=utf-8');
	if (result === 'accepted') res.end(renderAccepted(options));
	else if (result === 'rejected') res.end(renderRejected(options, request));
	else res.end(renderNotFound(options));
}
