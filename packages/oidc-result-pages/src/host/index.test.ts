/*
 * Tests the handler that answers a browser during a sign-in, and the page templates behind it. A
 * helper passes the handler a fake response and gives back the status, headers and body that were
 * set on it. The cases cover the redirect without a page, one page for each other result, the
 * escaping of outside text, and the choice of a template by the parameters that have a value.
 */
import type { ServerResponse } from 'node:http';
import type { RedirectServerRequest } from '@gannet/veltodb-oidc-plugin/host';
import { expect, test } from 'vitest';
import { oidcServerRequestHandler } from './index';
import { getStaticPage } from './pages';

function answer(request: Omit<RedirectServerRequest, 'req' | 'res'>) {
	const headers: Record<string, string> = {};
	let body = '';
	const res = {
		statusCode: 0,
		setHeader: (name: string, value: string) => {
			headers[name] = value;
		},
		end: (text = '') => {
			body = text;
		},
	};
	// Both values contain an ampersand, so each page also shows whether they are escaped in text
	// and in an attribute.
	const options = { productName: 'Gannet & Co', productDocsLink: 'https://docs.example/?a&b' };
	oidcServerRequestHandler(options, { ...request, res: res as unknown as ServerResponse, req: {} as never });
	return { status: res.statusCode, headers, body };
}

test('leads on without a page', () => {
	// Headers are compared as a whole: a redirect ends before the page headers are set.
	expect(answer({ result: 'redirecting', status: 307, location: 'https://idp.example/' })).toEqual({
		status: 307,
		headers: { Location: 'https://idp.example/' },
		body: '',
	});
});

test.each([
	['accepted', 200, 'You are signed in'],
	['unknown-url', 404, 'There is nothing here'],
	['rejected', 403, 'The sign-in failed'],
] as const)('a page for "%s"', (result, status, title) => {
	const page = answer({ result, status });
	expect(page.status).toBe(status);
	expect(page.headers['Content-Security-Policy']).toBe("default-src 'self'; style-src 'unsafe-inline'");
	expect(page.body).toContain(`<h1>${title}</h1>`);
	expect(page.body).toContain('<a href="https://docs.example/?a&amp;b">Gannet &amp; Co documentation</a>');
});

test('what an identity provider says is text, whatever it holds', () => {
	const reject = (errorURI: string) =>
		answer({ result: 'rejected', status: 200, error: '<img src=x>', errorDescription: `<error> "it's" $&`, errorURI })
			.body;
	const page = reject('https://idp.example/?a&b');
	expect(page).toContain('<dd>&lt;img src=x&gt;</dd>');
	// In a replacement string of String.replace, $& would stand for the matched text, so it has to
	// come through as plain characters.
	expect(page).toContain('<dd>&lt;error&gt; &quot;it&#039;s&quot; $&amp;</dd>');
	expect(page).toContain('<a href="https://idp.example/?a&amp;b">https://idp.example/?a&amp;b</a>');
	// The handler passes on only addresses that begin with http: or https:, so this one never
	// reaches the page.
	expect(reject('javascript:alert(1)')).not.toContain('javascript');
});

test('a page has a template for each set of parameters', () => {
	const none: Record<string, string> = {};
	const templates = {
		OIDCErrorPage: [
			{ html: 'nothing', parameters: none },
			{ html: 'E E D', parameters: { ...none, error: 'E', details: 'D' } },
		],
	};
	// An empty string counts as a given value and picks the second template, whereas null and
	// undefined in the next case count as not given.
	expect(getStaticPage('OIDCErrorPage', { details: '', error: '<' }, templates)).toBe('&lt; &lt; ');
	expect(getStaticPage('OIDCErrorPage', { details: null, error: undefined }, templates)).toBe('nothing');
	expect(() => getStaticPage('OIDCErrorPage', { error: 'a', more: null }, templates)).toThrow(
		'No template found for OIDCErrorPage; parameters: error,more. The parameters might be incorrect.',
	);
	expect(() => getStaticPage('OIDCAcceptedPage', {}, templates)).toThrow(/^No template found for OIDCAcceptedPage$/);
});
