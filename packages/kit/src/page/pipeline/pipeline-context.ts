import { createContext } from 'react';
import type { Theme } from '../foundation/provider';
import { PipelineSize } from './looks';

interface PipelineState {
	theme: Theme;
	size: PipelineSize;
	/** The list, in which a stage has to fit. */
	intersectionNode: Element | null;
	isPipelineComponent: boolean;
}

export const PipelineContext = createContext<PipelineState>({
	theme: 'light',
	size: PipelineSize.Normal,
	intersectionNode: null,
	isPipelineComponent: false,
});
