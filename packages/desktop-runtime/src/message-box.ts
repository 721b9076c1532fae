export interface MessageBoxOptions {
	type?: 'info' | 'warning' | 'error' | 'question';
	title?: string;
	message: string;
	detail?: string;
	/** "OK" alone unless given. */
	buttons?: string[];
	/** The button that Enter presses; the first unless given. */
	defaultButton?: number;
	/** What closing the box answers; the button "Cancel" or else the last unless given. */
	cancelButton?: number;
	/** The label of a checkbox below the text. */
	checkbox?: string;
	/** The address of an image. */
	icon?: string;
}

export interface MessageBoxAnswer {
	button: number;
	checkbox: boolean;
}

/** The button that closing the box stands for. */
export function getCancelButton({ buttons = ['OK'], cancelButton }: MessageBoxOptions) {
	const cancel = buttons.indexOf('Cancel');
	return cancelButton ?? (cancel < 0 ? buttons.length - 1 : cancel);
}
