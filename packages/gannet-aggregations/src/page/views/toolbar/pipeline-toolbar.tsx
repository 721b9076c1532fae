/*
 * Stacks the controls above the working area: a framed box with the AI prompt, the pipeline header
 * and its options, then a row that depends on the workspace. The expanded state of the options is
 * held here because two children need it: the header shows and flips it, and the options row
 * appears by it.
 */
import { css, cx, palette, spacing, useDarkMode } from '@gannet/gannet-components/page';
import { AiPromptInput } from '@gannet/gannet-generative-ai/page';
import { useId, useState } from 'react';
import { aggregationsStore } from '../../state/store';
import { ResultsHeader } from '../results/results-header';
import { PipelineHeader } from './pipeline-header';
import { PipelineOptionsRow } from './pipeline-options-row';
import { SettingsRow } from './settings-row';

const { black, gray, white } = palette;

const toolbarStyle = css({ display: 'grid', gap: spacing[300], padding: spacing[400] });
/**
 * The border has no colour of its own here; `frameColors` adds it for the theme. Its 1px and the
 * 7px of padding put the content 8px from the edge.
 */
const frameStyle = css({ display: 'grid', gap: spacing[200], border: '1px solid', borderRadius: 6, padding: 7 });
const frameColors = {
	light: css({ borderColor: gray.light2, backgroundColor: white }),
	dark: css({ borderColor: gray.dark2, backgroundColor: black }),
};

/** Everything above the stages, the text or the results. */
export function PipelineToolbar() {
	const workspace = aggregationsStore.useSelector(state => state.workspace);
	// Local to this component, so the options start collapsed whenever the toolbar is mounted.
	const [isExpanded, setIsExpanded] = useState(false);
	const theme = useDarkMode() ? 'dark' : 'light';
	// Links the toggle in the header to the options' container. The container stays in the page
	// while collapsed, so that `aria-controls` has a target; just the row inside it is unmounted.
	const optionsId = useId();
	const { aiPrompt } = aggregationsStore.useServices();
	return (
		<div className={toolbarStyle} data-testid="pipeline-toolbar">
			<div className={cx(frameStyle, frameColors[theme])}>
				{aiPrompt && (
					<AiPromptInput
						prompt={aiPrompt}
						placeholder="Tell us what aggregation to build (e.g. count movies made each year) or paste one in another language (SQL, Java, etc.)"
					/>
				)}
				<PipelineHeader
					isOptionsExpanded={isExpanded}
					onToggleOptions={() => setIsExpanded(!isExpanded)}
					optionsId={optionsId}
				/>
				<div id={optionsId} hidden={!isExpanded}>
					{isExpanded && <PipelineOptionsRow />}
				</div>
			</div>
			{workspace === 'builder' ? <SettingsRow /> : <ResultsHeader />}
		</div>
	);
}
