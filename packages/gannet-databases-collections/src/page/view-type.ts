import { useState } from 'react';

export type ViewType = 'list' | 'grid';

const key = 'gannet_items_grid_view_type';

/** The choice counts for every grid that the window shows from then on. Without storage it counts for this one. */
export function useViewType(): [ViewType, (viewType: ViewType) => void] {
	const [viewType, setViewType] = useState(read);
	const choose = (chosen: ViewType) => {
		try {
			sessionStorage.setItem(key, chosen);
		} catch {}
		setViewType(chosen);
	};
	return [viewType, choose];
}

function read(): ViewType {
	try {
		return sessionStorage.getItem(key) === 'grid' ? 'grid' : 'list';
	} catch {
		return 'list';
	}
}
