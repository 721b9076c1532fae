/*
 * Shows radio groups in their three sizes and with disabled buttons. The sizes keep their own
 * value, starting from the `default` button, while the disabled pair gets a fixed `value`.
 */
import { css } from '../foundation/style-instance';
import { Radio } from './radio';
import { RadioGroup, type RadioGroupProps } from './radio-group';

const row = css({ display: 'flex', gap: 48 });

const Example = (props: RadioGroupProps) => (
	<RadioGroup {...props}>
		<Radio value="all" default description="Whatever there is">
			All of them
		</Radio>
		<Radio value="some">Some of them</Radio>
		<Radio value="none" disabled>
			None of them
		</Radio>
	</RadioGroup>
);

export default {
	sizes: () => (
		<div className={row}>
			<Example size="default" />
			<Example size="small" bold={false} />
			<Example size="xsmall" />
		</div>
	),
	// The fixed `value` marks a disabled button as chosen, which brings out the look
	// `disabledChecked` next to `disabled`.
	disabled: () => (
		<RadioGroup value="chosen">
			<Radio value="chosen" disabled description="It was chosen before">
				Chosen
			</Radio>
			<Radio value="other" disabled>
				Not chosen
			</Radio>
		</RadioGroup>
	),
};
