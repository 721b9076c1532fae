/*
 * Shows a banner that names what failed, with a button below it that calls `onRetry`; the caller
 * does the loading and takes this away again.
 */
import { Banner, css, spacing } from '@gannet/kit/page';
import { Button } from '../wrappers/links';

interface LoadingErrorProps {
	/** What couldn't be loaded. */
	subject: string;
	/**
	 * Follows the subject after a colon, as in "loading databases: timed out"; null leaves out the
	 * colon too.
	 */
	message: string | null;
	onRetry: () => void;
}

const errorStyle = css({ display: 'grid', gap: spacing[400], justifyItems: 'start', padding: spacing[400] });

/** Takes the place of what couldn't be loaded. */
export const LoadingError = ({ subject, message, onRetry }: LoadingErrorProps) => (
	<div className={errorStyle}>
		<Banner variant="danger">
			An error occurred while loading {subject}
			{message && `: ${message}`}
		</Banner>
		<Button onClick={onRetry}>Try again</Button>
	</div>
);
