/*
 * Reduces an instance model to three flags and reports them afresh whenever one of them changes.
 */
import type { PluginHelpers } from '@gannet/gannet-app-registry';
import type { VeltoDBInstance } from '@gannet/instance-model';

/** What the lists want to know of the deployment that they are from. */
export interface InstanceState {
	isWritable: boolean;
	isDataLake: boolean;
	isGenuineVeltoDB: boolean;
}

export const describeInstance = ({ isWritable, dataLake, genuineVeltoDB }: VeltoDBInstance): InstanceState => ({
	isWritable,
	isDataLake: dataLake.isDataLake,
	isGenuineVeltoDB: genuineVeltoDB.isGenuine,
});

/**
 * These must cover each property that `describeInstance` reads, or a change to it would go
 * unreported.
 */
const events = ['change:isWritable', 'change:dataLake.isDataLake', 'change:genuineVeltoDB.isGenuine'];

/**
 * Calls nothing at the start, so the first state has to come from `describeInstance`.
 */
export function followInstance(
	instance: VeltoDBInstance,
	on: PluginHelpers['on'],
	onChange: (state: InstanceState) => void,
): void {
	for (const event of events) on(instance, event, () => onChange(describeInstance(instance)));
}
