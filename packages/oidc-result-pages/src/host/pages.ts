/** A page, and the texts in it that stand for its parameters. */
interface PageTemplate {
	html: string;
	/**
	 * Maps each name to its placeholder as it stands in `html`. The names also decide which
	 * template is chosen, so they must match the placeholders in the text.
	 */
	parameters: Record<string, string>;
}

type HttpServerPage = 'OIDCAcceptedPage' | 'OIDCErrorPage' | 'OIDCNotFoundPage';

/** Each page has one template for every set of parameters that it can be given. */
type PageTemplates = Partial<Record<HttpServerPage, PageTemplate[]>>;

/**
 * Quotes are escaped too, because some values land in an href attribute. Each character that the
 * pattern of `escapeHtml` matches needs an entry here, or "undefined" would be written in its
 * place.
 */
const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#039;' };
const escapeHtml = (text: string) => text.replace(/[&<>"']/g, character => entities[character] as string);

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
	dt:has(+ dd:empty), dd:empty { display: none; }
	a { color: light-dark(#016bf8, #83dbb3); }`;

/** No value can hold a placeholder, because its "<" is escaped. */
const placeholder = (name: string) => `<${name}>`;
const productName = placeholder('productName');

/**
 * Puts `title` and `content` in as markup, without escaping them. `productDocsLink` and
 * `productName` belong to each template made here, so a page can't be found unless both are given.
 */
const makeTemplate = (title: string, content: string, names: string[] = []): PageTemplate => ({
	html: `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title} · ${productName}</title>
<style>${style}
</style>
<main>
	<h1>${title}</h1>
	${content}
	<p><a href="${placeholder('productDocsLink')}">${productName} documentation</a></p>
</main>
</html>
`,
	parameters: Object.fromEntries(['productDocsLink', 'productName', ...names].map(name => [name, placeholder(name)])),
});

/** What may be known of a failure. */
const facts = {
	error: `<dt>Error</dt><dd>${placeholder('error')}</dd>`,
	errorDescription: `<dt>Details</dt><dd>${placeholder('errorDescription')}</dd>`,
	errorURI: `<dt>More information</dt><dd><a href="${placeholder('errorURI')}">${placeholder('errorURI')}</a></dd>`,
};
type Fact = keyof typeof facts;
/**
 * Starts with the empty set and doubles with each fact: first [], then [] and [error], then four
 * sets, and eight in the end. A fourth fact would make it sixteen templates.
 */
const combinations = (Object.keys(facts) as Fact[]).reduce<Fact[][]>(
	(known, fact) => known.concat(known.map(names => names.concat(fact))),
	[[]],
);

const builtInTemplates: PageTemplates = {
	OIDCAcceptedPage: [
		makeTemplate('You are signed in', `<p>You can close this page and go back to ${productName}.</p>`),
	],
	OIDCNotFoundPage: [
		makeTemplate(
			'There is nothing here',
			`<p>This address belongs to a sign-in of ${productName}, but leads nowhere.</p>`,
		),
	],
	OIDCErrorPage: combinations.map(names => {
		// A fact given as an empty string still selects its row. The style then hides the row if
		// its dd is left empty, as with `error`.
		const list = `<dl>${names.map(name => facts[name]).join('')}</dl>`;
		return makeTemplate('The sign-in failed', `<p>Go back to ${productName} to try again.</p>\n\t${list}`, names);
	}),
};

/**
 * Sorts in place, so it should be handed a fresh array, as both calls below do. Sorting makes the
 * order in which parameters are given irrelevant.
 */
const describeNames = (names: string[]) => names.sort().join('-');

/** Gives the page's text with the parameters in it. Those that are null count as not given. */
export function getStaticPage(
	page: HttpServerPage,
	parameters: Record<string, string | null | undefined>,
	templates = builtInTemplates,
): string {
	const candidates = templates[page];
	if (!candidates) throw new Error(`No template found for ${page}`);
	const given = Object.keys(parameters).filter(name => parameters[name] != null);
	const wanted = describeNames(given);
	// The names must match exactly, with none missing or left over. With both product parameters,
	// error 'x' and errorURI null, `wanted` is "error-productDocsLink-productName".
	const template = candidates.find(candidate => describeNames(Object.keys(candidate.parameters)) === wanted);
	if (!template) {
		// Lists names only, including those whose value is null, and keeps the values out of the
		// message.
		const names = Object.keys(parameters).join(',');
		throw new Error(`No template found for ${page}; parameters: ${names}. The parameters might be incorrect.`);
	}
	// The replacement is a function because `replaceAll` would read "$&" in a replacement string
	// as a pattern. The names are those in `given`, so no value is null here.
	return Object.entries(template.parameters).reduce(
		(html, [name, text]) => html.replaceAll(text, () => escapeHtml(parameters[name] as string)),
		template.html,
	);
}
