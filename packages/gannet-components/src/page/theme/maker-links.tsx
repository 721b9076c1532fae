import { makerDomain } from '@gannet/gannet-build-settings';
import { createContext, type ReactNode, useContext, useMemo } from 'react';

interface LinkParams {
	utmSource?: string;
	utmMedium?: string;
}

const LinkParamsContext = createContext<LinkParams>({});

/** Settles what links to the maker's site tell it about where they were followed. */
export function RequiredURLSearchParamsProvider({
	utmSource,
	utmMedium,
	children,
}: LinkParams & { children?: ReactNode }) {
	const value = useMemo(() => ({ utmSource, utmMedium }), [utmSource, utmMedium]);
	return <LinkParamsContext value={value}>{children}</LinkParamsContext>;
}

export const useRequiredURLSearchParams = () => useContext(LinkParamsContext);

/** Adds the parameters to a link to the maker's site that doesn't have them yet. */
export function urlWithUtmParams(address: string, { utmSource, utmMedium }: LinkParams): string {
	if (!URL.canParse(address)) return address;
	const url = new URL(address);
	if (`.${url.hostname}`.endsWith(`.${makerDomain}`)) {
		if (utmSource && !url.searchParams.has('utm_source')) url.searchParams.set('utm_source', utmSource);
		if (utmMedium && !url.searchParams.has('utm_medium')) url.searchParams.set('utm_medium', utmMedium);
	}
	return url.href;
}
