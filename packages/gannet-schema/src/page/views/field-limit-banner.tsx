/*
 * Shows one fixed message, varied by the name of what was aborted and by the field threshold that
 * the analysis module exports. The remaining props, such as the close handler and the test id, go
 * to the banner unchanged.
 */
import { Banner, Link } from '@gannet/gannet-components/page';
import { DISTINCT_FIELDS_ABORT_THRESHOLD } from '../analyze-schema';
import { schemaDocs } from './schema-docs';

interface FieldLimitBannerProps {
	/** What was given up. */
	subject: string;
	onClose: () => void;
	dismissible?: boolean;
	'data-testid': string;
}

/** Tells that documents have too many different fields for an analysis. */
export const FieldLimitBanner = ({ subject, ...banner }: FieldLimitBannerProps) => (
	<Banner variant="danger" {...banner}>
		The {subject} was aborted because the number of fields exceeds {DISTINCT_FIELDS_ABORT_THRESHOLD}. Consider breaking
		up your data into more collections with smaller documents, and using references to consolidate the data you need.
		&nbsp;
		<Link href={schemaDocs.largeDocuments} target="_blank">
			Learn more
		</Link>
	</Banner>
);
