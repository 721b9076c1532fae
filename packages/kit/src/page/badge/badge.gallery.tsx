/*
 * Shows one badge for each variant, with the variant's value as text.
 */
import { Badge, BadgeVariant } from './badge';

export default {
	Variants: () =>
		Object.values(BadgeVariant).map(variant => (
			<Badge key={variant} variant={variant} style={{ marginRight: 8 }}>
				{variant}
			</Badge>
		)),
};
