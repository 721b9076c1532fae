import { bootRecord } from '@gannet/desktop-runtime';
import { Banner, css } from '@gannet/kit/page';
import { Component, type ErrorInfo, type ReactNode } from 'react';

interface ErrorBoundaryProps {
	/** The part of the window that the boundary holds, as the user knows it. */
	displayName?: string;
	onError?: (error: Error, info: ErrorInfo) => void;
	/** Stands in place of the children when they failed, instead of a message. */
	fallback?: ReactNode;
	/** Class of the message. */
	className?: string;
	children?: ReactNode;
}

const messageStyle = css({ margin: 0, whiteSpace: 'pre-wrap', overflowWrap: 'anywhere' });

class Boundary extends Component<ErrorBoundaryProps, { error?: Error }> {
	override state: { error?: Error } = {};

	static getDerivedStateFromError(error: unknown) {
		return { error: error instanceof Error ? error : new Error(String(error)) };
	}

	override componentDidCatch(_: unknown, info: ErrorInfo) {
		if (this.state.error) this.props.onError?.(this.state.error, info);
	}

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
			</Banner>
		);
	}
}

/** Keeps a failure to draw from spreading to the rest of the window. With a new `key` it tries its children again. */
export function ErrorBoundary(props: ErrorBoundaryProps) {
	if (bootRecord?.environment.GANNET_DISABLE_ERROR_BOUNDARY === 'true') return props.children;
	return <Boundary {...props} />;
}
