import { makerPage } from '@gannet/gannet-build-settings';
import { urlWithUtmParams } from '@gannet/gannet-components/page';

/** A text with links in it. Texts can come from a server's data, so they are never read as markup. */
export type Paragraph = readonly (string | HTMLElement)[];

/** What stands beside the completion list about the selected option. */
export function createInfoPanel(paragraphs: readonly Paragraph[]): HTMLElement {
	const panel = document.createElement('div');
	panel.className = 'completion-info';
	for (const parts of paragraphs) {
		const paragraph = document.createElement('p');
		paragraph.append(...parts);
		panel.append(paragraph);
	}
	return panel;
}

export interface LinkParams {
	utmSource?: string;
	utmMedium?: string;
}

/** A link to what the manual says about an operator or a stage of aggregations. */
export function operatorDocLink(name: string, params: LinkParams): HTMLElement {
	const bareName = name.replace(/^\$/, '');
	const link = document.createElement('a');
	link.textContent = `$${bareName}`;
	link.href = urlWithUtmParams(makerPage(`/docs/manual/reference/operator/aggregation/${bareName}/`), params);
	link.target = '_blank';
	link.rel = 'noreferrer';
	// The editor keeps the focus: without it the panel would close before the click is complete.
	link.addEventListener('mousedown', event => event.preventDefault());
	return link;
}
