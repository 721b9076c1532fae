/*
 * Introduces data modeling while there is no diagram to list. It shows three features with their
 * pictures, offers to import a diagram file or to generate a new one, and links to the
 * documentation. Generating only dispatches an action; the dialog for it is not rendered here.
 */
import { Button, css, EmptyContent, Link, spacing, WorkspaceContainer } from '@gannet/gannet-components/page';
import { dataModelingStore } from '../state/store';
import { dataModelingDocs } from './docs';
import { AnalysisPicture, SharingPicture, VisualizationPicture } from './feature-pictures';
import { ImportButton } from './import-button';

/**
 * The titles serve as React keys and so must differ. `Picture` holds a component, not an element,
 * and needs its capital letter for JSX to treat it as one.
 */
const features = [
	{
		title: 'Quick Visualization',
		text: 'Instantly visualize your data models',
		Picture: VisualizationPicture,
	},
	{
		title: 'Collaboration & Sharing with your team',
		text: 'Collaborate and share schemas across teams',
		Picture: SharingPicture,
	},
	{
		title: 'Interactive Diagram Analysis',
		text: 'Explore and annotate interactive diagrams',
		Picture: AnalysisPicture,
	},
];

const textStyle = css({ maxWidth: 640 });
/**
 * Columns are at least 160 wide and share the rest. Four of them with their gaps would exceed the
 * 640 of the text, so at most three stand side by side, and fewer in a narrow tab.
 */
const featuresStyle = css({
	display: 'grid',
	gridTemplateColumns: 'repeat(auto-fit, minmax(160px, 1fr))',
	gap: spacing[600],
	marginTop: spacing[600],
});
/**
 * As a block, the title takes its own line between the picture and the text, which are inline
 * content.
 */
const titleStyle = css({ display: 'block', margin: `${spacing[200]}px 0 ${spacing[100]}px` });
const actionsStyle = css({ display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: spacing[200] });

/** Stands in place of the list while there are no diagrams. */
export function Welcome() {
	// Sends the same action as the button above the list, so both ways start the same wizard.
	const dispatch = dataModelingStore.useDispatch();
	return (
		<WorkspaceContainer>
			<EmptyContent
				title="Visualize your Data Model"
				subTitleClassName={textStyle}
				subTitle={
					<>
						Your data model is the foundation of application performance. As applications evolve, so must your
						schema—intelligently and strategically. Minimize complexity, prevent performance bottlenecks, and keep your
						development agile.
						<span className={featuresStyle}>
							{features.map(({ title, text, Picture }) => (
								<span key={title}>
									<Picture />
									<strong className={titleStyle}>{title}</strong>
									{text}
								</span>
							))}
						</span>
					</>
				}
				callToAction={
					<div className={actionsStyle}>
						<ImportButton />
						<Button
							variant="primary"
							onClick={() => dispatch({ type: 'data-modeling/generate-diagram-wizard/CREATE_NEW_DIAGRAM' })}
						>
							Generate diagram
						</Button>
					</div>
				}
				callToActionLink={
					<Link href={dataModelingDocs} target="_blank">
						Data modeling documentation
					</Link>
				}
			/>
		</WorkspaceContainer>
	);
}
