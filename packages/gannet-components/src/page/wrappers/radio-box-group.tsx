import { css, cx, RadioBoxGroup as KitRadioBoxGroup, type RadioBoxGroupProps, spacing } from '@gannet/kit/page';

const groupStyle = css({ marginTop: spacing[100] });

/** Keeps the boxes clear of the label above them. */
export const RadioBoxGroup = ({ className, ...rest }: RadioBoxGroupProps) => (
	<KitRadioBoxGroup {...rest} className={cx(groupStyle, className)} />
);
