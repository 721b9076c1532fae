/*
 * Wraps the kit's link and buttons so that an href goes through urlWithUtmParams, with the
 * window's parameters, before it is rendered.
 */
import { Button as KitButton, IconButton as KitIconButton, Link as KitLink } from '@gannet/kit/page';
import { type FunctionComponent, useMemo } from 'react';
import { urlWithUtmParams, useRequiredURLSearchParams } from '../theme/maker-links';

/** The same component, whose links to the maker's site carry the window's parameters. */
function withLinkParams<Props extends { href?: string }>(Component: FunctionComponent<Props>) {
	const WithLinkParams: FunctionComponent<Props> = ({ href, ...rest }) => {
		const params = useRequiredURLSearchParams();
		// Without an href, or with an empty one, this is falsy and no href is passed on at all.
		const address = useMemo(() => href && urlWithUtmParams(href, params), [href, params]);
		return <Component {...(rest as Props)} {...(address && { href: address })} />;
	};
	WithLinkParams.displayName = Component.displayName;
	return WithLinkParams;
}

export const Link = withLinkParams(KitLink);
export const Button = withLinkParams(KitButton);
export const IconButton = withLinkParams(KitIconButton);
