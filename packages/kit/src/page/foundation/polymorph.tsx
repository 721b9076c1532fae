import {
	type AllHTMLAttributes,
	type ElementType,
	type FunctionComponent,
	forwardRef,
	type ReactNode,
	type Ref,
	type RefObject,
} from 'react';
import { makeOnceLogger } from './once-logger';
import { useElementRef } from './ref-hooks';

const logger = makeOnceLogger();

/** Properties of a component that can render as any element: its own, and every attribute that elements know. */
export type PolymorphicProps<Own = unknown> = Own & {
	as?: ElementType;
	ref?: Ref<HTMLElement>;
	[dataAttribute: `data-${string}`]: string | number | boolean | undefined;
} & Omit<AllHTMLAttributes<HTMLElement>, keyof Own | 'as'>;

type Render<Props> = ((props: Props, ref: Ref<HTMLElement>) => ReactNode) & { displayName?: string };

/** A component from a render function, which gets the forwarded ref when it takes a second parameter. */
export function definePolymorphic<Own>(
	render: Render<PolymorphicProps<Own>>,
	displayName?: string,
): FunctionComponent<PolymorphicProps<Own>> {
	const component = (render.length === 1 ? render : forwardRef(render as never)) as FunctionComponent<
		PolymorphicProps<Own>
	>;
	component.displayName = displayName ?? render.displayName ?? 'PolymorphicComponent';
	return component;
}

export const usePolymorphicTag = (
	as?: ElementType,
): { Component: ElementType; ref: RefObject<HTMLElement | null> } => ({
	Component: as ?? 'div',
	ref: useElementRef(),
});

export const isAnchorWithHref = (as: ElementType | undefined, props: object): boolean => as === 'a' && 'href' in props;

/** The element to render: the asked one, else a link when there is something to link to, else the default. */
export function useHrefAwareTag<Props extends { href?: string }>(
	as: ElementType | undefined,
	{ as: _, ...rest }: Props & { as?: ElementType },
	defaultElement: ElementType = 'div',
) {
	const ref = useElementRef();
	const hasHref = typeof rest.href === 'string' && rest.href !== '';
	if (as === 'a' && !hasHref) {
		logger.error('PAL Polymorphic error', 'Component received `as="a"`, but did not receive an `href` prop');
	}
	const Component = as ?? (hasHref ? 'a' : defaultElement);
	return { Component, as: Component, ref, rest };
}

/** Renders as the chosen element and adds nothing. */
export const Polymorph = definePolymorphic(({ as, ...props }, ref) => {
	const { Component } = usePolymorphicTag(as);
	return <Component {...props} ref={ref} />;
}, 'Polymorph');

const InlineBox: Render<PolymorphicProps> = ({ as: Component = 'div', ...props }, ref) => (
	<Component {...props} ref={ref} />
);
InlineBox.displayName = 'InlineBox';

/** The plain element of layout code. */
export const Box = definePolymorphic(InlineBox, 'Box');
