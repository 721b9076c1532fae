import {
	css,
	cx,
	Description,
	findWayBack,
	Icon,
	IconButton,
	palette,
	spacing,
	TextInput,
	useDarkMode,
	useHotkeys,
	useId,
	useTextSearch,
} from '@gannet/gannet-components/page';
import { useEffect, useState } from 'react';
import { closeBar, find, findStore, setSearchTerm } from './store';

const barStyle = css({
	position: 'fixed',
	right: 24,
	zIndex: 10,
	display: 'grid',
	gap: spacing[100],
	width: 256,
	padding: spacing[200],
	border: '1px solid',
	borderTop: 0,
	borderRadius: '0 0 8px 8px',
	boxShadow: '0 4px 12px rgb(0 0 0 / 20%)',
});
const themes = {
	light: css({ backgroundColor: palette.white, borderColor: palette.gray.light2 }),
	dark: css({ backgroundColor: palette.gray.dark3, borderColor: palette.gray.dark2 }),
};
const formStyle = css({ display: 'grid', gridTemplateColumns: '1fr auto', alignItems: 'center', gap: spacing[100] });

const isFromDialog = ({ target }: Event) => target instanceof Element && target.closest('[aria-modal=true]') !== null;

export function FindBar() {
	return findStore.useSelector(state => state.enabled) && <OpenFindBar />;
}

/** Enter and Escape are the bar's wherever the focus is, except in dialogs and editors. */
function OpenFindBar() {
	const dispatch = findStore.useDispatch();
	const searchTerm = findStore.useSelector(state => state.searchTerm);
	const isMissing = findStore.useSelector(state => state.isMissing);
	const hintId = useId();
	const isDark = useDarkMode();
	useTextSearch();
	// The opener is read at the first render, before the input focuses itself.
	const [opener] = useState(() => document.activeElement as HTMLElement | null);
	useEffect(
		() => () => {
			if (document.activeElement === document.body) findWayBack(opener)?.focus();
		},
		[opener],
	);
	const inFields = { enableOnFormTags: ['INPUT'] };
	const search = (forward: boolean) => (event: KeyboardEvent) => {
		if (isFromDialog(event)) return;
		event.preventDefault();
		dispatch(find(forward));
	};
	useHotkeys('enter', search(true), inFields);
	useHotkeys('shift+enter', search(false), inFields);
	useHotkeys('escape', event => isFromDialog(event) || dispatch(closeBar()), inFields);
	return (
		<div className={cx(barStyle, themes[isDark ? 'dark' : 'light'])} data-testid="find-in-page">
			<Description id={hintId}>Use (Shift+) Enter to navigate results.</Description>
			<form className={formStyle}>
				<TextInput
					aria-label="Find in page"
					aria-labelledby={hintId}
					autoFocus
					autoComplete="off"
					sizeVariant="small"
					value={searchTerm}
					onChange={event => dispatch(setSearchTerm(event.currentTarget.value))}
				/>
				<IconButton
					aria-label="Close find box"
					onClick={() => dispatch(closeBar())}
					onKeyDown={event => event.nativeEvent.stopPropagation()}
				>
					<Icon glyph="X" />
				</IconButton>
			</form>
			<Description role="status">{isMissing && 'No results'}</Description>
		</div>
	);
}
