/*
 * Gallery examples of small marks, larger pictures and index keys. `ServerIcon` appears at its
 * default size of 16 and at 32; the keys cover both arrows and a kind that is printed in
 * parentheses.
 */
import { Body } from '@gannet/kit/page';
import { ChevronCollapse } from './chevron-collapse';
import { GannetMark } from './gannet-mark';
import { IndexIcon } from './index-icon';
import { DocumentIcon, FavoriteIcon, NoSavedItemsIcon, PngIcon } from './pictures';
import { ServerIcon } from './server-icon';

export default {
	Marks: () => (
		<>
			<GannetMark height={32} /> <ServerIcon /> <ServerIcon size={32} /> <ChevronCollapse /> <FavoriteIcon />{' '}
			<PngIcon />
		</>
	),
	Pictures: () => (
		<>
			<NoSavedItemsIcon /> <DocumentIcon />
		</>
	),
	'Keys of an index': () => (
		<Body>
			name <IndexIcon direction={1} /> age <IndexIcon direction={-1} /> place <IndexIcon direction="2dsphere" />
		</Body>
	),
};
