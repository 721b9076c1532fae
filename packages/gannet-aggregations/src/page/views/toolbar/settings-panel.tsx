/*
 * Draws a form at the right edge of its container for editing the preview settings and comment
 * mode. Edits go straight into the settings of the store, from which the fields are rendered, so
 * the component holds no draft itself. Submitting dispatches applySettings, while Cancel and
 * Escape dispatch the action that toggles the panel. The panel takes the focus when it mounts and
 * gives it back when it unmounts.
 */
import {
	Button,
	Checkbox,
	css,
	cx,
	palette,
	Subtitle,
	spacing,
	TextInput,
	useDarkMode,
} from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { type FormEvent, useEffect, useId, useRef } from 'react';
import { applySettings, defaultOptions, readCount } from '../../state/options';
import { aggregationsStore } from '../../state/store';

const { black, gray, white } = palette;

/**
 * The left inset is auto, so the box hangs on the other three edges and its width of 384 counts;
 * maxWidth keeps it inside a narrower container.
 */
const panelStyle = css({
	position: 'absolute',
	inset: '0 0 0 auto',
	zIndex: 2,
	boxSizing: 'border-box',
	display: 'flex',
	flexDirection: 'column',
	gap: spacing[400],
	width: 384,
	maxWidth: '100%',
	padding: spacing[400],
	borderLeft: '1px solid',
	overflowY: 'auto',
	outline: 'none',
});
const panelColors = {
	light: css({ borderColor: gray.light2, backgroundColor: white }),
	dark: css({ borderColor: gray.dark2, backgroundColor: black }),
};
const headerStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[200] });
const titleStyle = css({ flex: 1 });

/** The settings of this tab's previews and of new stages. They count once they are applied. */
export function SettingsPanel() {
	const dispatch = aggregationsStore.useDispatch();
	// An unset sampleSize or limit is rendered as an empty field, in which the placeholder shows
	// the number from defaultOptions.
	const { isCommentMode, sampleSize, limit } = aggregationsStore.useSelector(state => state.options.settings);
	// Decides only whether the Limit field is drawn. Hiding the field does not change the limit in
	// the store.
	const hasExtraOptions = usePreference('enableAggregationBuilderExtraOptions');
	const theme = useDarkMode() ? 'dark' : 'light';
	const titleId = useId();
	const panel = useRef<HTMLFormElement>(null);

	// The focused element has to be read before the panel takes the focus, or the panel would be
	// remembered as its own opener. The empty dependency list matters too: running this after each
	// render would pull the focus out of the field being typed in. The form can be focused by
	// script because of its tabIndex of -1.
	useEffect(() => {
		const opener = document.activeElement as HTMLElement | null;
		panel.current?.focus();
		return () => opener?.focus();
	}, []);

	// This is a toggle, the same action that the More Settings button of the toolbar dispatches,
	// so it closes the panel only if it is open at that moment.
	const close = () => dispatch({ type: 'aggregations/settings/TOGGLE_IS_EXPANDED' });
	// Handles the Apply button as well as Enter in a text field. Without preventDefault the
	// browser would submit the form itself and navigate.
	const apply = (event: FormEvent) => {
		event.preventDefault();
		dispatch(applySettings());
	};
	return (
		<form
			ref={panel}
			tabIndex={-1}
			aria-labelledby={titleId}
			className={cx(panelStyle, panelColors[theme])}
			data-testid="aggregation-settings"
			onSubmit={apply}
			onKeyDown={event => {
				// During composition Escape belongs to the input method, where it drops the
				// unfinished text, so it must not close the panel as well.
				if (event.key === 'Escape' && !event.nativeEvent.isComposing) close();
			}}
		>
			<div className={headerStyle}>
				<Subtitle as="h2" id={titleId} className={titleStyle}>
					Settings
				</Subtitle>
				<Button size="xsmall" onClick={close}>
					Cancel
				</Button>
				<Button size="xsmall" variant="primary" type="submit">
					Apply
				</Button>
			</div>
			<Checkbox
				label="Comment Mode"
				description="When enabled, adds helper comments to each stage. Only applies to new stages."
				checked={isCommentMode}
				onChange={() => dispatch({ type: 'aggregations/settings/TOGGLE_COMMENT_MODE' })}
			/>
			<TextInput
				label="Number of Preview Documents"
				description="Specify the number of documents to show in the preview."
				inputMode="numeric"
				placeholder={String(defaultOptions.limit)}
				value={String(sampleSize ?? '')}
				onChange={({ currentTarget }) =>
					dispatch({ type: 'aggregations/settings/SET_SAMPLE_SIZE', value: readCount(currentTarget.value) })
				}
			/>
			{hasExtraOptions && (
				<TextInput
					label="Limit"
					description={
						<>
							Limits input documents before $group, $bucket, and $bucketAuto stages. Set a limit to make the preview run
							faster.
							<br />
							Note: this setting is only applied for the document previews, it is not applied when the pipeline is run.
						</>
					}
					inputMode="numeric"
					placeholder={String(defaultOptions.largeLimit)}
					value={String(limit ?? '')}
					onChange={({ currentTarget }) =>
						dispatch({ type: 'aggregations/settings/SET_LIMIT', value: readCount(currentTarget.value) })
					}
				/>
			)}
		</form>
	);
}
