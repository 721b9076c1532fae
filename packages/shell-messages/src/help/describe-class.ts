import { makerPage } from '@gannet/gannet-build-settings';
import type { Catalogue } from '../catalogue';

/** What a member does, alone or with a line that shows its use. */
export type MemberTexts = Readonly<Record<string, string | readonly [description: string, example: string]>>;

/** The help of a class. With a page of the manual it and all its members get links. */
export function describeClass(description: string, members: MemberTexts = {}, page?: string): Catalogue {
	const link = page && makerPage(`/docs/shell/reference/${page}/`);
	const attributes = Object.entries(members).map(([name, texts]) => {
		const [description, example] = typeof texts === 'string' ? [texts] : texts;
		return [name, { description, ...(example && { example }), ...(link && { link: `${link}#${name}` }) }];
	});
	return { help: { description, ...(link && { link }), attributes: Object.fromEntries(attributes) } };
}
