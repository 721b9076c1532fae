import { openToast } from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useMemo } from 'react';
import { findRunObstacle } from '../state/results';
import { aggregationsStore } from '../state/store';

export const runButtonId = 'aggregations-run';

/**
 * Ctrl+Enter in an editor presses "Run", where there is that button. It takes the focus, too: the editor makes room for the
 * results.
 */
export function useRunKey() {
	const { getState } = aggregationsStore.useStore();
	const isReadOnly = usePreference('readOnly');
	return useMemo(() => {
		const run = () => {
			const button = document.getElementById(runButtonId);
			const obstacle = findRunObstacle(getState(), isReadOnly);
			if (button && obstacle) {
				openToast('run-obstacle', {
					title: 'Nothing was run',
					description: obstacle,
					variant: 'note',
					timeout: 5000,
				});
			} else if (button && button.ariaDisabled !== 'true') {
				button.focus();
				button.click();
			}
			return true;
		};
		return [{ key: 'Mod-Enter', run }];
	}, [getState, isReadOnly]);
}
