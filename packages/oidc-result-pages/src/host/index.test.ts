import type { ServerResponse } from 'node:http';
import type { RedirectServerRequest } from '@gannet/veltodb-oidc-plugin/host';
import { expect, test } from 'vitest';
import { oidcServerRequestHandler } from './index';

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
	const options = { productName: 'Gannet & Co', productDocsLink: 'https://docs.example/?a&b' };
	oidcServerRequestHandler(options, { ...request, res: res as unknown as ServerResponse, req: {} as never });
	return { status: res.statusCode, headers, body };
}

test('leads on without a page', () => {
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
	const error = { error: '<img src=x>', errorDescription: `"it's"`, errorURI: 'javascript:alert(1)' };
	const { body } = answer({ result: 'rejected', status: 200, ...error });
	expect(body).toContain('<dd>&lt;img src=x&gt;</dd>');
	expect(body).toContain('<dd>&quot;it&#039;s&quot;</dd>');
	expect(body).toContain('<dd>javascript:alert(1)</dd>');
});
