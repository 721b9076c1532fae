/*
 * Shows the search field in each size, in its empty and disabled states, and with a menu of
 * results. A menu opens only once its field is clicked or typed in.
 */
import { css } from '../foundation/style-instance';
import { controlSizes } from '../tokens/tokens';
import { SearchInput } from './search-input';
import { SearchResult } from './search-result';

const column = css({ display: 'flex', flexDirection: 'column', gap: 12, width: 300 });

export default {
	// The `value` is fixed, so typing doesn't change these fields.
	sizes: () => (
		<div className={column}>
			{Object.values(controlSizes).map(size => (
				<SearchInput key={size} size={size} aria-label={size} value={size} />
			))}
		</div>
	),
	states: () => (
		<div className={column}>
			<SearchInput aria-label="Empty" placeholder="Filter databases" />
			<SearchInput aria-label="Disabled" disabled />
			<SearchInput aria-label="Disabled with a text" disabled value="orders" />
		</div>
	),
	// An empty list isn't the same as no children: it still gives the field a menu, which then
	// says that nothing was found. With `state="loading"` the same empty list shows the loading
	// notice.
	results: () => (
		<div className={column}>
			<SearchInput aria-label="Collections">
				<SearchResult description="In shop">orders</SearchResult>
				<SearchResult description="In shop">customers</SearchResult>
				<SearchResult description="In travel" disabled>
					flights
				</SearchResult>
			</SearchInput>
			<SearchInput aria-label="Nothing">{[]}</SearchInput>
			<SearchInput aria-label="Loading" state="loading">
				{[]}
			</SearchInput>
		</div>
	),
};
