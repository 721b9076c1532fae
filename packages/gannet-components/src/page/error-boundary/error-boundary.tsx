import { bootRecord } from '@gannet/desktop-runtime';
import { Banner, css, spacing } from '@gannet/kit/page';
import {
	Component,
	createContext,
	createRef,
	type ErrorInfo,
	type MouseEvent,
	type ReactNode,
	useContext,
} from 'react';
import { Button } from '../wrappers/links';

interface ErrorBoundaryProps {
	/** The part of the window that the boundary holds, as the user knows it. */
	displayName?: string;
	/** Hears of each failure. Without it the `onError` of the boundary around this one does. */
	onError?: (error: Error, info: ErrorInfo) => void;
	/** What the children show. Once it is another, they are tried again. */
	subject?: unknown;
	/** Stands in place of the children when they failed, instead of a message. */
	fallback?: ReactNode;
	/** Class of the message. */
	className?: string;
	children?: ReactNode;
}

const messageStyle = css({ margin: 0, whiteSpace: 'pre-wrap', overflowWrap: 'anywhere' });
const buttonStyle = css({ marginTop: spacing[200] });

class Boundary extends Component<ErrorBoundaryProps, { error?: Error }> {
	override state: { error?: Error } = {};
	readonly #button = createRef<HTMLButtonElement>();

	static getDerivedStateFromError(error: unknown) {
		return { error: error instanceof Error ? error : new Error(String(error)) };
	}

	override componentDidCatch(_: unknown, info: ErrorInfo) {
		if (this.state.error) this.props.onError?.(this.state.error, info);
	}

	override componentDidUpdate({ subject }: ErrorBoundaryProps, { error }: { error?: Error }) {
		if (error && subject !== this.props.subject) this.setState({ error: undefined });
	}

	readonly #tryAgain = ({ currentTarget }: MouseEvent<HTMLElement>) => {
		const place = currentTarget.parentElement?.closest<HTMLElement>('[tabindex]');
		// The focus has gone with the button, which is back if the children have failed again.
		this.setState({ error: undefined }, () => {
			if (document.activeElement === document.body) (this.#button.current ?? place)?.focus({ preventScroll: true });
		});
	};

	override render() {
		const { children, displayName, fallback, className } = this.props;
		const { error } = this.state;
		if (!error) return children;
		if (fallback !== undefined) return fallback;
		return (
			<Banner variant="danger" className={className}>
				{displayName ?? 'This part of the window'} can't be shown.
				<details>
					<summary>Details</summary>
					<p className={messageStyle}>{error.message}</p>
				</details>
				<Button ref={this.#button} size="small" className={buttonStyle} onClick={this.#tryAgain}>
					Try again
				</Button>
			</Banner>
		);
	}
}

const ReportContext = createContext<ErrorBoundaryProps['onError']>(undefined);

/** Keeps a failure to draw from spreading to the rest of the window. With a new `key` it tries its children again. */
export function ErrorBoundary(props: ErrorBoundaryProps) {
	const reportAround = useContext(ReportContext);
	const { onError = reportAround, children } = props;
	if (bootRecord?.environment.GANNET_DISABLE_ERROR_BOUNDARY === 'true') return children;
	return (
		<Boundary {...props} onError={onError}>
			<ReportContext value={onError}>{children}</ReportContext>
		</Boundary>
	);
}
