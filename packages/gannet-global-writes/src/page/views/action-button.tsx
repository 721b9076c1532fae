import { useCanWrite } from '@gannet/gannet-app-stores/page';
import { Button, SpinLoader } from '@gannet/gannet-components/page';
import type { ComponentProps } from 'react';
import { globalWritesStore, type UserAction } from '../state/store';

interface ActionButtonProps extends Pick<ComponentProps<typeof Button>, 'variant' | 'disabled' | 'children'> {
	action: UserAction;
	onClick: () => void;
	'data-testid': string;
}

/** Has the cloud service do something, and turns until it is done. Who may not write has none. */
export function ActionButton({ action, ...props }: ActionButtonProps) {
	const isInProgress = globalWritesStore.useSelector(({ userActionInProgress }) => userActionInProgress === action);
	if (!useCanWrite()) return null;
	return <Button size="small" {...props} leftGlyph={isInProgress ? <SpinLoader /> : undefined} />;
}
