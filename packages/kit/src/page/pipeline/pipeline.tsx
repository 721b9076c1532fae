/*
 * Lays its children out as a list of stages and adds a counter for those that don't fit. The list
 * element goes down through the context, each stage measures itself against it and writes the
 * outcome to its own attribute, and a mutation watch on the list reads the hidden labels back from
 * the DOM for `Counter`.
 */
import { Children, type ComponentPropsWithRef, useCallback, useMemo, useState } from 'react';
import { isElementOfComponent } from '../foundation/elements';
import { useMutationWatch } from '../foundation/listener-hooks';
import { useDarkModeTheme } from '../foundation/provider';
import { cx } from '../foundation/style-instance';
import { Counter } from './counter';
import { listStyle, PipelineSize, stripSizes, stripStyle } from './looks';
import { PipelineContext } from './pipeline-context';
import { Stage } from './stage';

export interface PipelineProps extends ComponentPropsWithRef<'div'> {
	size?: PipelineSize;
	darkMode?: boolean;
}

/**
 * Text and children are watched too, because the labels of hidden stages are collected, not just
 * their number.
 */
const watched = {
	attributeFilter: ['data-stage-visible'],
	characterData: true,
	childList: true,
	subtree: true,
};

/** A strip of joined steps. Those that don't fit are counted at its end. */
export function Pipeline({
	children,
	size = PipelineSize.Normal,
	darkMode: ownDarkMode,
	className,
	...rest
}: PipelineProps) {
	const { theme } = useDarkModeTheme(ownDarkMode);
	// State and not a ref: the stages need another render to receive the list as their root.
	const [list, setList] = useState<Element | null>(null);
	const context = useMemo(
		() => ({ theme, size, intersectionNode: list, isPipelineComponent: true }),
		[theme, size, list],
	);
	const readHidden = useCallback(
		() => [...(list?.querySelectorAll('[data-stage-visible=false]') ?? [])].map(stage => stage.textContent),
		[list],
	);
	const hiddenStages = useMutationWatch(list, watched, readHidden) ?? [];
	return (
		<PipelineContext value={context}>
			<div {...rest} data-testid="pipeline" className={cx(stripStyle, stripSizes(size), className)}>
				<ol ref={setList} data-testid="pipeline-stages" className={listStyle}>
					{Children.map(Children.toArray(children), child =>
						isElementOfComponent(child, 'Stage') ? child : <Stage>{child}</Stage>,
					)}
				</ol>
				{hiddenStages.length > 0 && <Counter hiddenStages={hiddenStages} />}
			</div>
		</PipelineContext>
	);
}
Pipeline.displayName = 'Pipeline';
