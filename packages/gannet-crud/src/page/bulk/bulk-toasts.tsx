import type { FailedWrite } from '@gannet/driver';
import { closeToast, type openToast, ToastBody } from '@gannet/gannet-components/page';

type OpenToast = typeof openToast;
type Kind = 'update' | 'delete';

const done = { update: 'updated', delete: 'deleted' };
const nameDocuments = (count: number) => `${count} ${count === 1 ? 'document' : 'documents'}`;

/** What runs or has failed keeps its notice until it ends or is closed. */
const taken = new Set<string>();

function takeToast(kind: Kind): string {
	const name = `bulk-${kind}-toast`;
	let id = name;
	for (let number = 2; taken.has(id); number++) id = `${name}-${number}`;
	taken.add(id);
	return id;
}

/** Tells of an operation that begins, and gives the functions that tell of its end in the same place. */
export function openBulkToast(openToast: OpenToast, kind: Kind, affected?: number) {
	const id = takeToast(kind);
	const isOrAre = affected === 1 ? 'is' : 'are';
	const statusMessage =
		affected === undefined
			? `The ${kind} operation is in progress.`
			: `${nameDocuments(affected)} ${isOrAre} being ${done[kind]}.`;
	openToast(id, { title: '', variant: 'progress', description: <ToastBody statusMessage={statusMessage} /> });
	return {
		/** `count` is what the server has told, if it did. */
		showSuccess(count: number | undefined, onRefresh: () => void) {
			taken.delete(id);
			const hasOrHave = count === 1 ? 'has' : 'have';
			const statusMessage =
				count === undefined
					? `The ${kind} operation finished successfully.`
					: `${nameDocuments(count)} ${hasOrHave} been ${done[kind]}.`;
			const refresh = () => {
				closeToast(id);
				onRefresh();
			};
			openToast(id, {
				title: '',
				variant: 'success',
				description: <ToastBody statusMessage={statusMessage} actionText="refresh" actionHandler={refresh} />,
			});
		},
		showFailure({ effect, message }: FailedWrite) {
			const isNothingDone = affected !== undefined && !effect;
			const title = isNothingDone
				? `${nameDocuments(affected)} could not be ${done[kind]}.`
				: `The ${kind} operation failed.`;
			openToast(id, { title, variant: 'warning', description: message, onClose: () => void taken.delete(id) });
		},
	};
}
