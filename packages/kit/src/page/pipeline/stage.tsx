import { type ComponentPropsWithRef, useContext, useRef } from 'react';
import { useIsInView } from '../foundation/layout-hooks';
import { cx } from '../foundation/style-instance';
import { labelLook, labelStyle, stageLook, stageStyle } from './looks';
import { PipelineContext } from './pipeline-context';

export interface StageProps extends ComponentPropsWithRef<'li'> {
	/** The share of the stage that has to fit into the strip for it to count as shown. */
	threshold?: number;
}

/** One step of a `Pipeline`. */
export function Stage({ children, className, threshold = 0.8, ...rest }: StageProps) {
	const { theme, size, intersectionNode, isPipelineComponent } = useContext(PipelineContext);
	if (!isPipelineComponent) throw new Error('`Stage` must be a child of a `Pipeline` instance');
	const label = useRef<HTMLDivElement>(null);
	const isVisible = useIsInView(label, { root: intersectionNode, threshold, initially: false });
	return (
		<li
			{...rest}
			data-stage-visible={isVisible}
			data-testid="pipeline-stage"
			className={cx(stageStyle, stageLook(theme, size), className)}
		>
			<div ref={label} data-testid="pipeline-stage-item" className={cx(labelStyle, labelLook(theme, size))}>
				{children}
			</div>
		</li>
	);
}
Stage.displayName = 'Stage';
