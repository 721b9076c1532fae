/*
 * Lays out an icon and its content side by side, the icon keeping its size.
 */
import { css, cx } from '@gannet/gannet-components/page';
import type { ReactNode } from 'react';

const rowStyle = css({ display: 'flex' });
const iconStyle = css({ display: 'flex', alignItems: 'center', flex: 'none', height: 24, marginRight: 3 });
/**
 * Without `minWidth: 0`, a flex item doesn't shrink below its content, and long lines would widen
 * the row.
 */
const contentStyle = css({ flex: '1 1 auto', minWidth: 0, overflowX: 'auto' });

interface LineWithIconProps {
	icon: ReactNode;
	className?: string;
	children: ReactNode;
}

export const LineWithIcon = ({ icon, className, children }: LineWithIconProps) => (
	<div className={cx(rowStyle, className)}>
		<div className={iconStyle}>{icon}</div>
		<div className={contentStyle}>{children}</div>
	</div>
);
