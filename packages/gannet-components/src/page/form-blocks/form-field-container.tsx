import { css, cx, spacing } from '@gannet/kit/page';
import type { ReactNode } from 'react';

const containerStyle = css({ margin: `${spacing[600]}px 0` });

/** The rows of a form keep the same distance. */
export function FormFieldContainer({
	className,
	children,
	'data-testid': testId,
}: {
	className?: string;
	children?: ReactNode;
	'data-testid'?: string;
}) {
	return (
		<div className={cx(containerStyle, className)} data-testid={testId}>
			{children}
		</div>
	);
}
