import { type ComponentType, type CSSProperties, createContext, type ReactNode, useContext, useMemo } from 'react';
import { nameOfComponent } from './component-name';

interface Stacking {
	zIndex?: number;
}

const StackingContext = createContext<Stacking | undefined>(undefined);

/** Settles how high dialogs and toasts lie above the rest of the window. */
export function StackedZIndexProvider({ zIndex, children }: Stacking & { children?: ReactNode }) {
	const value = useMemo(() => ({ zIndex }), [zIndex]);
	return <StackingContext value={value}>{children}</StackingContext>;
}

export const useStackedZIndex = () => useContext(StackingContext);

/** Puts a component that covers the window at the height that the provider settles. */
export function withStackedStyles<Props extends { style?: CSSProperties }>(Component: ComponentType<Props>) {
	const WithStackedStyles = (props: Props) => {
		const zIndex = useStackedZIndex()?.zIndex;
		return <Component {...props} {...(zIndex && { style: { zIndex, ...props.style } })} />;
	};
	WithStackedStyles.displayName = `WithStackedStyles(${nameOfComponent(Component)})`;
	return WithStackedStyles;
}
