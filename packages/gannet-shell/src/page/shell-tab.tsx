/*
 * Shows the content of a shell tab: a banner if the preference is off, a starting view while
 * something is still missing, and otherwise the header with the console. The store supplies the
 * runtime's id, the history and the unrun input, and the id leads to the runtime itself. Once
 * there is a runtime, useShellVersion asks it for its version, and the console waits for that
 * answer. Output, a pending question and the progress flag live in tab state, which the console
 * reads and updates through its callbacks.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Banner,
	css,
	cx,
	isField,
	Link,
	lateLoaderStyle,
	palette,
	rafraf,
	SpinLoaderWithLabel,
	spacing,
} from '@gannet/gannet-components/page';
import { useLogger } from '@gannet/gannet-logging/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useOnTabReplace, useTabState, type WorkspaceProps } from '@gannet/gannet-workspaces/page';
import {
	consoleColors,
	type Question,
	Shell,
	type ShellHandle,
	type ShellOutputEntry,
} from '@gannet/shell-console/page';
import type { Runtime } from '@gannet/shell-runtime';
import { useEffect, useRef } from 'react';
import { ShellHeader } from './shell-header';
import { getShellRuntime } from './shell-runtime';
import { saveHistory, shellStore } from './store';

const bannerStyle = css({ margin: spacing[400] });
const sectionStyle = css({ display: 'flex', flexDirection: 'column', height: '100%' });
const consoleStyle = css({ flex: '1 1 0', minHeight: 0, borderTop: `1px solid ${palette.gray.dark2}` });

/** The text of the shell's version, once any shell of the window has told it. */
let knownVersion = '';

/** Empty until it is known. */
function useShellVersion(runtime: Runtime | undefined): string {
	const { log, veltoLogId } = useLogger('GANNET-SHELL');
	// A tab opened after another one has learned the version starts with it and skips the
	// evaluation. The initializer is a function, so it reads the variable when the state is
	// created, not when the module loads.
	const [version, setVersion] = useTabState('veltoshVersion', () => knownVersion);
	useEffect(() => {
		if (!runtime || version) return;
		let isCurrent = true;
		const ask = async () => {
			try {
				// Evaluated without isTyped, so the runtime doesn't count it as running and
				// closing the tab meanwhile names no running script. The module variable is set
				// even if this effect is outdated, since other tabs can use the answer.
				knownVersion = `v${(await runtime.evaluate('version()')).printable}`;
				if (isCurrent) setVersion(knownVersion);
			} catch (error) {
				// A runtime that is terminated while it is being asked makes the call fail too;
				// that must not mark its successor's version as unknown.
				if (!isCurrent) return;
				// Any text that isn't empty lets the tab become ready, so a failed question costs
				// the version but not the shell. It also keeps the effect from asking again, and
				// knownVersion stays unset for other tabs.
				setVersion('[unknown]');
				const { message } = error as Error;
				log.error(veltoLogId(1_001_000_345), 'shell', 'could not evaluate veltosh version', { error: message });
			}
		};
		void ask();
		return () => {
			isCurrent = false;
		};
	}, [runtime, version, setVersion, log, veltoLogId]);
	return version;
}

const startingStyle = css({ justifyContent: 'center', outline: 'none' });
const loaderStyle = css({ margin: '0 auto' });

/** Keys that are pressed too early aren't for the button that has opened the tab: Enter would open another one. */
function StartingShell() {
	const place = useRef<HTMLDivElement>(null);
	useEffect(() => {
		// The container can take the focus through its tabIndex of -1 without becoming a tab stop.
		// A field in which the user is typing keeps the focus.
		if (!isField(document.activeElement)) place.current?.focus();
	}, []);
	return (
		<div ref={place} tabIndex={-1} className={cx(sectionStyle, consoleColors.dark, startingStyle)}>
			<SpinLoaderWithLabel darkMode progressText="Starting shell" className={cx(lateLoaderStyle, loaderStyle)} />
		</div>
	);
}

export function ShellTab({ initialEvaluate }: WorkspaceProps<'Shell'>) {
	const isEnabled = usePreference('enableShell');
	const dispatch = shellStore.useDispatch();
	const runtimeId = shellStore.useSelector(state => state.runtimeId);
	const history = shellStore.useSelector(state => state.history);
	const input = shellStore.useSelector(state => state.input);
	const runtime = getShellRuntime(runtimeId);
	const version = useShellVersion(runtime);
	// Makes sure that initialEvaluate is handed over once. The first ready render still passes it
	// to the console, and the effect below sets the flag afterwards. If the preference is switched
	// off and on, the new runtime id remounts the console through its key, which then gets
	// undefined.
	const [isInitialEvalApplied, setInitialEvalApplied] = useTabState('initialEvalApplied', false);
	const [isOperationInProgress, setOperationInProgress] = useTabState('isOperationInProgress', false);
	const [output, setOutput] = useTabState<readonly ShellOutputEntry[]>('shellOutput', []);
	const [question, setQuestion] = useTabState<Question | null>('shellQuestion', null);
	useOnTabReplace(() => false);

	const console = useRef<ShellHandle>(null);
	// The same conditions as in the early returns below, so the console is mounted and its ref set
	// when the effect runs. Hooks can't follow those returns, hence the repetition.
	const isReady = Boolean(isEnabled && history && runtime && version);
	useEffect(() => {
		if (!isReady) return;
		setInitialEvalApplied(true);
		return rafraf(() => {
			console.current?.cursorDocEnd();
			// The focus stays in a field: the start took a while, and the user may have begun something else.
			if (!isField(document.activeElement)) console.current?.focus();
		});
	}, [isReady, setInitialEvalApplied]);

	if (!isEnabled) {
		return (
			<Banner className={bannerStyle}>
				VeltoDB Shell is disabled in your Settings. If this was not intended, we recommend you to review your{' '}
				<Link href={makerPage('/docs/gannet/settings/config-file/#interface-settings')} target="_blank">
					settings
				</Link>{' '}
				and enable shell.
			</Banner>
		);
	}
	if (!history || !runtime || !version) return <StartingShell />;

	const focusConsole = () => {
		// Dragging over output to select it ends in a click as well. Moving the focus then could
		// drop the selection before it is copied, so only a click without a selected range focuses
		// the input.
		if (getSelection()?.type !== 'Range') console.current?.focus();
	};
	return (
		// biome-ignore lint/a11y: the keyboard reaches the input without it
		<div className={cx(sectionStyle, consoleColors.dark)} onClick={focusConsole} data-testid="shell-section">
			<ShellHeader version={version} />
			<Shell
				ref={console}
				key={runtimeId}
				className={consoleStyle}
				runtime={runtime}
				initialEvaluate={isInitialEvalApplied ? undefined : initialEvaluate}
				initialText={input}
				onInputChanged={input => dispatch({ type: 'gannet-shell/InputChanged', input })}
				output={output}
				onOutputChanged={setOutput}
				history={history}
				onHistoryChanged={history => dispatch(saveHistory(history))}
				isOperationInProgress={isOperationInProgress}
				onOperationStarted={() => setOperationInProgress(true)}
				onOperationEnd={() => setOperationInProgress(false)}
				question={question}
				onQuestionChanged={setQuestion}
			/>
		</div>
	);
}
