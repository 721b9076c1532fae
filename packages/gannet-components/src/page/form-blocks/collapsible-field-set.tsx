/*
 * Shows a check box and, while it is checked, a field set with the children. It keeps no state: a
 * click only calls `onToggle` with the wanted value, and nothing changes until the owner passes it
 * back as `toggled`. Unchecking unmounts the children, so what they hold in their own state is
 * lost; values that must last belong to the owner.
 */
import { Checkbox, css, Label, spacing } from '@gannet/kit/page';
import type { ReactNode } from 'react';
import { Link } from '../wrappers/links';
import { FormFieldContainer } from './form-field-container';
import { useReveal } from './use-reveal';

const fieldSetStyle = css({ margin: 0, padding: `0 0 0 ${spacing[600]}px`, border: 'none' });
const linkStyle = css({ marginLeft: spacing[100] });

/** Fields that show only while their check box is checked. */
export function CollapsibleFieldSet({
	label,
	description,
	helpUrl,
	toggled,
	onToggle,
	disabled,
	id,
	'data-testid': testId,
	children,
}: {
	label: string;
	description?: ReactNode;
	/** Where to learn more; shown with a description only. */
	helpUrl?: string;
	toggled: boolean;
	onToggle: (isChecked: boolean) => void;
	disabled?: boolean;
	/**
	 * Goes to the check box, not to the container around it.
	 */
	id?: string;
	'data-testid'?: string;
	children?: ReactNode;
}) {
	// Told of `toggled`, because the field set this ref points to exists only while that is true.
	const fields = useReveal<HTMLFieldSetElement>(toggled);
	return (
		<FormFieldContainer data-testid={testId}>
			<Checkbox
				id={id}
				data-testid={testId && `${testId}-checkbox`}
				checked={toggled}
				disabled={disabled}
				onChange={event => onToggle(event.target.checked)}
				label={
					<Label as="span" data-testid={testId && `${testId}-label`}>
						{label}
					</Label>
				}
				description={
					description && (
						<>
							{description}
							{helpUrl && (
								<Link href={helpUrl} aria-label={label} className={linkStyle}>
									Learn More
								</Link>
							)}
						</>
					)
				}
			/>
			{toggled && (
				<fieldset ref={fields} className={fieldSetStyle}>
					{children}
				</fieldset>
			)}
		</FormFieldContainer>
	);
}
