/*
 * Turns the encryption state of a pending insert into a banner, or into nothing when encryption
 * plays no part. The state picks a fixed notice, and some notices are followed by the list of
 * encrypted fields.
 */
import { Banner, css, spacing } from '@gannet/gannet-components/page';
import type { CSFLEState } from '../store/crud-state';

const listStyle = css({ margin: `${spacing[200]}px 0 0`, paddingLeft: spacing[600], listStyle: 'disc' });

/**
 * Keyed by the states of CSFLEState except `none`. A new state needs an entry here, or the lookup
 * below finds no notice. `hasFields` is present only where a field list makes sense.
 */
const notices = {
	'no-known-schema': {
		variant: 'warning',
		text: 'This insert operation will not encrypt any document fields because no schema or In-Use Encryption configuration is associated with the collection.',
	},
	'incomplete-schema-for-cloned-doc': {
		variant: 'danger',
		text: 'This insert operation will not encrypt all fields that were encrypted in the original document due to a missing or incomplete schema for this collection.',
		hasFields: true,
	},
	'has-known-schema': {
		variant: 'info',
		text: 'This insert operation will encrypt all fields that are specified in the schema or In-Use Encryption configuration associated with the collection.',
		hasFields: true,
	},
	'csfle-disabled': {
		variant: 'warning',
		text: 'This insert operation will not encrypt any document fields because In-Use Encryption support was explicitly disabled.',
	},
} as const;

/** Tells which fields of a new document will be encrypted. */
export function InsertCSFLEWarningBanner({ csfleState: { state, encryptedFields = [] } }: { csfleState: CSFLEState }) {
	// Has to come before the lookup, as `notices` has no entry for `none`.
	if (state === 'none') return null;
	const notice = notices[state];
	// The list needs both a notice with `hasFields` and at least one path. For `has-known-schema`
	// with `['a', 'b.c']` two items follow the text; with an empty list the text stands alone.
	return (
		<Banner variant={notice.variant}>
			{notice.text}
			{'hasFields' in notice && encryptedFields.length > 0 && (
				<>
					{' '}
					The following fields will be encrypted according to the collection schema:&nbsp;
					<ul className={listStyle}>
						{encryptedFields.map(field => (
							<li key={field}>{field}</li>
						))}
					</ul>
				</>
			)}
		</Banner>
	);
}
