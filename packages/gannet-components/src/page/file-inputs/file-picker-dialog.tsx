/*
 * Renders a button, a label and a hidden file input which all lead to the same choice of files,
 * and reports it as a list of paths. With a backend from the context, `choose` asks for a dialog
 * and the answer returns through the listener set in an effect. Without one the hidden input opens
 * the browser's dialog, and its change handler makes the list. The paths live with the owner:
 * `onChange` gets a whole new list, and the control shows it once it comes back as `values`.
 */
import { Body, css, cx, Description, Label, palette, spacing, useDarkModeTheme } from '@gannet/kit/page';
import { type ReactNode, useEffect, useRef } from 'react';
import { Icon } from '../wrappers/icon';
import { Button, IconButton, Link } from '../wrappers/links';
import { type FileChooserOptions, useFileInputBackend } from './file-input-backend';

const { gray, red, yellow } = palette;

/**
 * The options of the dialog are passed on as they are. Unless `mode` is 'open', the runtime's
 * backend shows a save dialog, which gives one path at most.
 */
export interface FilePickerDialogProps extends FileChooserOptions {
	/**
	 * Goes to the button itself. The others derive from it: `ca` gives `ca_file_input` for the
	 * input and `ca_label` for the label, so it must be unique on the page.
	 */
	id: string;
	label: ReactNode;
	onChange: (paths: string[]) => void;
	/** The chosen paths, which the owner keeps. */
	values?: string[];
	/** Shows the dialog as soon as the control is there. */
	autoOpen?: boolean;
	/**
	 * Stops the button, the label, the opening by itself and the buttons that remove files.
	 */
	disabled?: boolean;
	optional?: boolean;
	optionalMessage?: string;
	error?: boolean;
	/**
	 * Shows only while `error` is set too.
	 */
	errorMessage?: string;
	variant?: 'default' | 'small' | 'vertical';
	/** Lists the whole paths, each with a button to remove it. */
	showFileOnNewLine?: boolean;
	/** Where to learn more. */
	link?: string;
	/**
	 * The text of the link if there is one, otherwise a plain line. A link without it shows as an
	 * icon.
	 */
	description?: string;
	dataTestId?: string;
	className?: string;
}

const rootStyle = css({ margin: `${spacing[200]}px 0` });
const layouts = {
	default: css({ display: 'flex', justifyContent: 'space-between' }),
	small: css({ display: 'flex', alignItems: 'center', gap: spacing[100] }),
	vertical: css({ display: 'flex', flexDirection: 'column' }),
};
const labelPartStyle = css({ width: '90%', paddingRight: spacing[400] });
const disabledLabelColors = { light: css({ color: gray.dark1 }), dark: css({ color: gray.light1 }) };
const optionalStyle = css({
	marginTop: spacing[100],
	fontStyle: 'italic',
	fontWeight: 'normal',
	fontSize: 12,
});
const describedLinkStyle = css({ '&, &:hover, &:focus': { textDecoration: 'none' } });
const infoLinkStyle = css({ marginLeft: 5, color: gray.light1, '&:hover': { color: yellow.base } });

const buttonStyle = css({ width: '100%' });
const smallButtonStyle = css({
	marginLeft: spacing[200],
	fontWeight: 'normal',
	'&, &:hover, &:focus, &:active': { border: 'none', background: 'none', boxShadow: 'none' },
});
const fileNamesStyle = css({ overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' });
const fileRowStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100] });
const pathStyle = css({ overflowWrap: 'anywhere' });
const errorStyle = css({ color: red.base });

/**
 * Splits at both kinds of separator, as paths may come from any system: `C:\keys\b.pem` gives
 * `b.pem`.
 */
const baseName = (path: string) => path.split(/[\\/]/).at(-1);

/** A field for the paths of files, which the user chooses in a dialog. */
export function FilePickerDialog({
	id,
	label,
	onChange,
	values = [],
	mode = 'save',
	multi = false,
	accept,
	title,
	defaultPath,
	filters,
	buttonLabel,
	properties,
	autoOpen = false,
	disabled = false,
	optional = false,
	optionalMessage = 'Optional',
	error = false,
	errorMessage,
	variant = 'default',
	showFileOnNewLine = false,
	link,
	description,
	dataTestId = 'file-input',
	className,
}: FilePickerDialogProps) {
	const { theme } = useDarkModeTheme();
	const backend = useFileInputBackend();
	const input = useRef<HTMLInputElement>(null);
	const inputId = `${id}_file_input`;
	const labelId = `${id}_label`;
	// JSON keeps the lists apart that a plain join would mix up, such as `['a,b']` and `['a',
	// 'b']`. The input below depends on that, as this is its key.
	const fileNames = JSON.stringify(values);
	const isSmall = variant === 'small';

	function choose() {
		if (disabled) return;
		// The click lands in the input's own handler, which does nothing without a backend, so the
		// browser goes on to open its dialog.
		if (!backend) return input.current?.click();
		backend.openFileChooser({ multi, mode, accept, title, defaultPath, filters, buttonLabel, properties });
	}
	// Gives the function that removes the listener back to React, so there is one listener at a
	// time even if the owner passes a new `onChange` with each render. It stands before the effect
	// that opens the dialog, so that somebody is listening by then.
	useEffect(() => backend?.onFilesChosen(onChange), [backend, onChange]);
	const hasOpened = useRef(false);
	useEffect(() => {
		// The dialog opens once, whatever changes later; strict mode comes here twice.
		if (autoOpen && !hasOpened.current) choose();
		// Set even if nothing opened: a control that starts out disabled doesn't open by itself
		// once it is enabled.
		hasOpened.current = true;
	}, []);

	return (
		<div className={cx(rootStyle, className)}>
			<div className={layouts[variant]}>
				<div className={cx(variant === 'default' && labelPartStyle)}>
					<Label id={labelId} htmlFor={inputId} className={cx(disabled && disabledLabelColors[theme])}>
						{label}
					</Label>
					{optional && <Description className={optionalStyle}>{optionalMessage}</Description>}
					{link &&
						(description ? (
							<div>
								<Link href={link} data-testid="file-input-link" className={describedLinkStyle}>
									{description}
								</Link>
							</div>
						) : (
							<Link href={link} data-testid="file-input-link" hideExternalIcon className={infoLinkStyle}>
								<Icon glyph="InfoWithCircle" title="Learn More" size="small" />
							</Link>
						))}
					{!link && description && <Description data-testid="file-input-description">{description}</Description>}
				</div>
				<input
					// Other files come with a new input, which forgets the old ones.
					key={fileNames}
					ref={input}
					type="file"
					hidden
					id={inputId}
					name={id}
					data-testid={dataTestId}
					data-filenames={fileNames}
					multiple={multi}
					accept={accept}
					disabled={disabled}
					onClick={event => {
						// A click on the label comes here.
						if (!backend) return;
						// Keeps the browser's own dialog from opening beside that of the backend.
						event.preventDefault();
						choose();
					}}
					onChange={async event => {
						// Read before anything is awaited, because `currentTarget` is set only
						// while the event is being handled.
						const files = Array.from(event.currentTarget.files ?? []);
						// The paths keep the order of the files, however soon each one is known. A
						// file without a path gives an empty text, so one file without a backend
						// reports `['']`.
						onChange(await Promise.all(files.map(async file => (await backend?.getPathForFile(file)) ?? '')));
					}}
				/>
				<Button
					id={id}
					data-testid="file-input-button"
					title="Select a file"
					aria-describedby={labelId}
					disabled={disabled}
					onClick={choose}
					className={isSmall ? smallButtonStyle : buttonStyle}
					leftGlyph={isSmall ? undefined : <Icon glyph="AddFile" />}
					rightGlyph={isSmall ? <Icon glyph="Edit" /> : undefined}
				>
					<span className={fileNamesStyle}>
						{values.map(baseName).join(', ') || (multi ? 'Select files…' : 'Select a file…')}
					</span>
				</Button>
			</div>
			{showFileOnNewLine &&
				values.map((path, index) => (
					<div key={path} className={fileRowStyle}>
						<Body className={pathStyle}>{path}</Body>
						<IconButton
							aria-label="Remove file"
							disabled={disabled}
							onClick={() => onChange(values.toSpliced(index, 1))}
						>
							<Icon glyph="X" role="presentation" />
						</IconButton>
					</div>
				))}
			{error && errorMessage && (
				<Label htmlFor={inputId} data-testid="file-input-error" className={errorStyle}>
					{errorMessage}
				</Label>
			)}
		</div>
	);
}
