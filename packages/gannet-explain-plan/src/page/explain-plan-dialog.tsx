/*
 * Shows a full-screen modal whose content follows the store's status: a spinner while a run is
 * loading, then the result view for both success and failure. Closing through the modal or through
 * the footer button dispatches the same action, which also aborts a run under way. The result view
 * is left out while loading, so its local state starts afresh with the next result.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import {
	css,
	Link,
	loadWhenDrawn,
	Modal,
	ModalFooter,
	ModalFooterButton,
	ModalHeader,
	SpinLoaderWithLabel,
	spacing,
	VisuallyHidden,
} from '@gannet/gannet-components/page';
import { closeExplainPlan, explainPlanStore } from './store';

const ExplainPlanView = loadWhenDrawn(async () => (await import('./explain-plan-view')).ExplainPlanView);

/** Scrolls as a whole in a low window. */
const frameStyle = css({ display: 'flex', flexDirection: 'column', height: '100%', overflow: 'auto' });
/**
 * Below 600px of window height the body keeps its 240px basis and the frame scrolls. From 600px on
 * it may shrink, so the content scrolls inside it instead.
 */
const bodyStyle = css({
	display: 'flex',
	flexDirection: 'column',
	flex: '1 0 240px',
	minHeight: 0,
	padding: `${spacing[400]}px ${spacing[800]}px`,
	'@media (min-height: 600px)': { flexShrink: 1 },
});
const spinnerStyle = css({ margin: 'auto' });

export function ExplainPlanDialog() {
	const dispatch = explainPlanStore.useDispatch();
	const isOpen = explainPlanStore.useSelector(state => state.isModalOpen);
	const status = explainPlanStore.useSelector(state => state.status);
	// Takes no notice of the value that `setOpen` passes: a request from the modal to change its
	// state means closing.
	const close = () => dispatch(closeExplainPlan());
	const isLoading = status === 'loading';
	return (
		<Modal
			fullScreen
			open={isOpen}
			setOpen={close}
			isEdited={false}
			initialFocus="[data-testid=explain-close-button]"
			data-testid="explain-plan-modal"
		>
			<div className={frameStyle}>
				<ModalHeader
					title="Explain Plan"
					subtitle={
						<>
							Explain provides key execution metrics that help diagnose slow queries and optimize index usage.&nbsp;
							<Link href={makerPage('/docs/manual/reference/explain-results/#executionstats')} target="_blank">
								Learn more
							</Link>
						</>
					}
				/>
				<div className={bodyStyle}>
					{isLoading && (
						<SpinLoaderWithLabel
							className={spinnerStyle}
							progressText="Running explain"
							data-testid="explain-plan-loading"
						/>
					)}
					{(status === 'ready' || status === 'error') && <ExplainPlanView />}
				</div>
				<VisuallyHidden role="status">{status === 'ready' && 'The plan is shown.'}</VisuallyHidden>
				<ModalFooter>
					<ModalFooterButton data-testid="explain-close-button" onClick={close}>
						{isLoading ? 'Cancel' : 'Close'}
					</ModalFooterButton>
				</ModalFooter>
			</div>
		</Modal>
	);
}
