import type { Document } from '@gannet/bson';
import { getConnectionTitle } from '@gannet/connection-info';
import { ConfirmationModalVariant, Link, showConfirmation } from '@gannet/gannet-components/page';
import { Namespace } from '@gannet/veltodb-ns';
import { getStageDocsLink } from '../pipeline/stage-docs';
import { getDestinationNamespace, stageOperatorOf } from '../pipeline/stage-table';
import type { AggregationsThunk } from './store';

/** Asks before a pipeline writes. */
export const confirmWrite =
	(pipeline: readonly Document[]): AggregationsThunk<Promise<boolean>> =>
	async (dispatch, getState, { connectionInfoRef }) => {
		const stage = pipeline.at(-1);
		const operator = stageOperatorOf(stage);
		const destination = getDestinationNamespace(getState().namespace, stage);
		const effect = operator === '$merge' ? 'altering' : await dispatch(getEffectOfOut(destination));
		return showConfirmation({
			title: 'A write operation will occur',
			buttonText: 'Yes, run pipeline',
			// Cancel has the focus: by itself the link would get it, and Enter open it.
			cancelButtonProps: { autoFocus: true },
			variant: effect === 'overwriting' ? ConfirmationModalVariant.Danger : ConfirmationModalVariant.Default,
			description: (
				<>
					This pipeline will execute a{' '}
					<Link href={getStageDocsLink(operator)} target="_blank">
						{operator}
					</Link>{' '}
					operation,{' '}
					{destination ? (
						<>
							{effect} <b>"{destination}"</b> on {getConnectionTitle(connectionInfoRef.current)}
						</>
					) : (
						'that may alter or overwrite a collection'
					)}
					. Do you wish to proceed?
				</>
			),
		});
	};

/**
 * Asks the server itself: others may have made the collection meanwhile. For some users it doesn't list what is there, but
 * lets them read it.
 */
const getEffectOfOut =
	(destination: string | null): AggregationsThunk<Promise<'creating' | 'overwriting'>> =>
	async (_dispatch, _getState, { dataService }) => {
		if (!destination) return 'overwriting';
		const { database, collection } = new Namespace(destination);
		try {
			if (await dataService.collectionInfo(database, collection)) return 'overwriting';
			const documents = await dataService.find(destination, {}, { limit: 1, projection: { _id: 1 } });
			return documents.length > 0 ? 'overwriting' : 'creating';
		} catch {
			return 'overwriting';
		}
	};
