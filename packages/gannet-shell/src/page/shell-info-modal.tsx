/*
 * Shows the dialog with the shell's version, a link to the documentation and a scrollable table of
 * keyboard shortcuts. The caller owns the open state and gets onClose; the dialog itself just
 * reports to telemetry when it is opened. The table is filled from a constant list, which
 * describes the keys but doesn't bind them.
 */
import { makerPage } from '@gannet/gannet-build-settings';
import {
	Banner,
	Cell,
	css,
	HeaderCell,
	HeaderRow,
	InfoModal,
	KeyboardShortcut,
	Link,
	Row,
	Subtitle,
	spacing,
	Table,
	TableBody,
	TableHead,
} from '@gannet/gannet-components/page';
import { useTrackOnChange } from '@gannet/gannet-telemetry/page';
import { useId } from 'react';

const contentStyle = css({ display: 'flex', flexDirection: 'column', gap: spacing[400] });
/**
 * The table scrolls within half of the window's height, so the banner and the subtitle stay in
 * view.
 */
const tableStyle = css({ maxHeight: '50vh', overflow: 'auto' });

const keyStyle = css({ width: 152 });
/**
 * Set on the elements inside the cell, because a white-space value of their own would win over one
 * inherited from the cell.
 */
const descriptionStyle = css({ '& *': { whiteSpace: 'normal' } });

/**
 * Pairs of hotkey and description. The hotkey is also the React key of its row, so it must not
 * occur twice.
 */
const shortcuts = [
	['Enter', 'Runs a finished command, else makes a new line.'],
	['Shift+Enter', 'Makes a new line.'],
	['Ctrl+A', 'Moves the cursor to the beginning of the line.'],
	['Ctrl+B', 'Moves the cursor Backward one character.'],
	['Ctrl+C', 'Stop currently running command.'],
	['Ctrl+D', 'Deletes the next character.'],
	['Ctrl+E', 'Moves the cursor to the end of the line.'],
	['Ctrl+F', 'Moves the cursor Forward one character.'],
	['Ctrl+H', 'Erases one character, similar to hitting backspace.'],
	['mod+L', 'Clears the screen, similar to the clear command.'],
	['Ctrl+T', 'Swap the last two characters before the cursor.'],
	['Ctrl+U', 'Changes the line to Uppercase.'],
	['Ctrl+W', 'Deletes the word before the cursor.'],
	['ArrowUp', 'Cycle backwards through command history.'],
	['ArrowDown', 'Cycle forwards through command history.'],
] as const;

const KeyboardShortcutsTable = () => (
	<Table shouldAlternateRowColor>
		<TableHead>
			<HeaderRow>
				<HeaderCell className={keyStyle}>Key</HeaderCell>
				<HeaderCell>Description</HeaderCell>
			</HeaderRow>
		</TableHead>
		<TableBody>
			{shortcuts.map(([key, description]) => (
				<Row key={key}>
					<Cell>
						<KeyboardShortcut hotkey={key} />
					</Cell>
					<Cell className={descriptionStyle}>{description}</Cell>
				</Row>
			))}
		</TableBody>
	</Table>
);

interface ShellInfoModalProps {
	version: string;
	open: boolean;
	onClose(): void;
}

export function ShellInfoModal({ version, open, onClose }: ShellInfoModalProps) {
	// Links the scrolling section to its subtitle as its accessible name. A generated id stays
	// unique when several shell tabs render this dialog.
	const titleId = useId();
	useTrackOnChange(
		track => {
			// The callback follows changes of open in both directions, so closing has to be
			// filtered out.
			if (open) track('Screen', { name: 'shell_info_modal' });
		},
		[open],
	);
	return (
		<InfoModal title={`veltosh ${version}`} open={open} onClose={onClose}>
			<div className={contentStyle}>
				<Banner>
					For more information please visit the&nbsp;
					<Link href={makerPage('/docs/gannet/embedded-shell/')} target="_blank">
						VeltoDB Shell Documentation
					</Link>
					.
				</Banner>
				<Subtitle as="h2" id={titleId}>
					Keyboard Shortcuts
				</Subtitle>
				{/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to scroll it */}
				<section className={tableStyle} aria-labelledby={titleId} tabIndex={0}>
					<KeyboardShortcutsTable />
				</section>
			</div>
		</InfoModal>
	);
}
