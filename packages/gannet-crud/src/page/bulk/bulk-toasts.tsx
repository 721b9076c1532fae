import type { FailedWrite } from '@gannet/driver';
import { closeToast, type openToast, ToastBody } from '@gannet/gannet-components/page';

type OpenToast = typeof openToast;
type Kind = 'update' | 'delete';

const done = { update: 'updated', delete: 'deleted' };
const toastId = (kind: Kind) => `bulk-${kind}-toast`;
const nameDocuments = (count: number) => `${count} ${count === 1 ? 'document' : 'documents'}`;

export function openBulkProgressToast(openToast: OpenToast, kind: Kind, affected?: number): void {
	const isOrAre = affected === 1 ? 'is' : 'are';
	const statusMessage =
		affected === undefined
			? `The ${kind} operation is in progress.`
			: `${nameDocuments(affected)} ${isOrAre} being ${done[kind]}.`;
	openToast(toastId(kind), {
		title: '',
		variant: 'progress',
		description: <ToastBody statusMessage={statusMessage} />,
	});
}

/** `count` is what the server has told, if it did. */
export function openBulkSuccessToast(
	openToast: OpenToast,
	kind: Kind,
	count: number | undefined,
	onRefresh: () => void,
): void {
	const hasOrHave = count === 1 ? 'has' : 'have';
	const statusMessage =
		count === undefined
			? `The ${kind} operation finished successfully.`
			: `${nameDocuments(count)} ${hasOrHave} been ${done[kind]}.`;
	const refresh = () => {
		closeToast(toastId(kind));
		onRefresh();
	};
	openToast(toastId(kind), {
		title: '',
		variant: 'success',
		description: <ToastBody statusMessage={statusMessage} actionText="refresh" actionHandler={refresh} />,
	});
}

export function openBulkWriteErrorToast(
	openToast: OpenToast,
	kind: Kind,
	affected: number | undefined,
	{ effect, message }: FailedWrite,
): void {
	const isNothingDone = affected !== undefined && !effect;
	const title = isNothingDone
		? `${nameDocuments(affected)} could not be ${done[kind]}.`
		: `The ${kind} operation failed.`;
	openToast(toastId(kind), { title, variant: 'warning', description: message });
}
