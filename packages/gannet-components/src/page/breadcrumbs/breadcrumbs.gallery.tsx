/*
 * Renders the breadcrumb trail in three settings: with three places, with three in a box 200
 * pixels wide, and with one alone.
 */
import { Breadcrumbs } from './breadcrumbs';

const toItems = (...names: string[]) => names.map(name => ({ name, onClick() {} }));

export default {
	Trail: () => <Breadcrumbs items={toItems('localhost:27017', 'shop', 'orders')} />,
	'Little room': () => (
		<div style={{ width: 200 }}>
			<Breadcrumbs items={toItems('localhost:27017', 'shop_of_the_year', 'orders')} />
		</div>
	),
	'One place': () => <Breadcrumbs items={toItems('localhost:27017')} />,
};
