import { Banner, css, cx, spacing } from '@gannet/kit/page';
import { useKeptFocus } from '../interaction/use-kept-focus';
import { lateLoaderStyle, SpinLoaderWithLabel } from '../spin-loader/spin-loader';
import { Button } from '../wrappers/links';

type LoadingStateProps = (
	| {
			/** What is being loaded, as in "Loading databases". */
			subject: string;
			/** What is said meanwhile, if not that. */
			progressText?: string;
	  }
	| {
			/** The error says by itself what couldn't be loaded. */
			subject?: undefined;
			progressText: string;
	  }
) & {
	/** Why it couldn't be loaded. Nothing while it is on its way. */
	error?: string | null;
	onRetry: () => void;
};

const placeStyle = css({
	display: 'grid',
	flex: 1,
	gap: spacing[400],
	boxSizing: 'border-box',
	height: '100%',
	padding: spacing[400],
});
const errorStyle = css({ alignContent: 'start', justifyItems: 'start' });
const loaderStyle = css({ placeSelf: 'center' });

/** Takes the place of what isn't there yet, or couldn't be loaded. */
export const LoadingState = ({ subject, progressText, error, onRetry }: LoadingStateProps) => (
	<div {...useKeptFocus<HTMLDivElement>()} className={cx(placeStyle, error && errorStyle)}>
		{error ? (
			<>
				<Banner variant="danger">
					{subject && `An error occurred while loading ${subject}: `}
					{error}
				</Banner>
				<Button onClick={onRetry}>Try again</Button>
			</>
		) : (
			<SpinLoaderWithLabel
				progressText={progressText ?? `Loading ${subject}`}
				className={cx(lateLoaderStyle, loaderStyle)}
			/>
		)}
	</div>
);
