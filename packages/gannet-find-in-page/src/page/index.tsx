import { windowEndpoint } from '@gannet/ferrule-ipc';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { FindBar } from './find-bar';
import { activateFind, toggleBar } from './store';

/** Finds text in the window. The menu's "Find" shows and hides its bar. */
export const GannetFindInPage = registerGannetPlugin({
	name: 'GannetFindInPage',
	component: FindBar,
	activate(_props, _services, { addCleanup, cleanup }) {
		const { store, context } = activateFind();
		const toggle = () => store.dispatch(toggleBar());
		windowEndpoint?.on('app:find', toggle);
		addCleanup(() => windowEndpoint?.off('app:find', toggle));
		return { store, context, deactivate: cleanup };
	},
});
