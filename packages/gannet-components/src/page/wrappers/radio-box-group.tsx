import { css, cx, RadioBoxGroup as KitRadioBoxGroup, type RadioBoxGroupProps } from '@gannet/kit/page';

const groupStyle = css({ marginTop: 4 });

/** Keeps the boxes clear of the label above them. */
export const RadioBoxGroup = ({ className, ...rest }: RadioBoxGroupProps) => (
	<KitRadioBoxGroup {...rest} className={cx(groupStyle, className)} />
);
