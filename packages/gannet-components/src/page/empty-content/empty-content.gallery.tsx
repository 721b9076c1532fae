/*
 * Shows the placeholder with all of its parts but the class names: picture, title, explanation, a
 * button and a link below it.
 */
import { NoSavedItemsIcon } from '../graphics/pictures';
import { Button, Link } from '../wrappers/links';
import { EmptyContent } from './empty-content';

export default {
	'No saved queries': () => (
		<EmptyContent
			icon={NoSavedItemsIcon}
			title="No saved queries yet."
			subTitle="Queries that you save appear here, whichever collection they belong to."
			callToAction={<Button variant="primary">Find data</Button>}
			callToActionLink={<Link href="#queries">Learn more about queries</Link>}
		/>
	),
};
