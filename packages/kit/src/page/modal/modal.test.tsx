/*
 * Tests the modal in a real browser: where the focus starts, how it stays inside and where it
 * returns to, which layer takes Escape, and what a closing dialog still reacts to. Most of it goes
 * through a small page whose button opens a dialog, and compares the labels of the dialogs on the
 * page with the name of the focused element. Dialogs fade out before they are unmounted, and the
 * focus moves with a delay, so the results are mostly waited for. Where a check doesn't wait, the
 * state has to be right at that moment.
 */
import { createRef, type ReactNode, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Menu } from '../menu/menu';
import { MenuItem } from '../menu/menu-item';
import { Modal, type ModalProps } from './modal';

/** A button that opens a modal, which closes when it asks to. */
function Opener({ name = 'Dialog', children, ...props }: ModalProps & { name?: string }) {
	// The test's props are spread last and can replace the state and the label given here.
	const [open, setOpen] = useState(false);
	return (
		<>
			<button type="button" onClick={() => setOpen(true)}>{`Open ${name}`}</button>
			<Modal open={open} setOpen={setOpen} aria-label={name} {...props}>
				{children}
			</Modal>
		</>
	);
}
/**
 * In document order, and including dialogs that are still fading out.
 */
const dialogs = () => [...document.querySelectorAll('[role=dialog]')].map(dialog => dialog.getAttribute('aria-label'));
/**
 * With the focus on the body this is the text of the whole page, so a lost focus fails the
 * comparison.
 */
const focused = () => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent;
const press = (keys: string) => userEvent.keyboard(keys);
const open = async (page: ReactNode, name = 'Dialog') => {
	const screen = await render(page);
	await screen.getByText(`Open ${name}`).click();
	// Keys pressed before the trap has moved the focus would go to the page behind.
	await vi.waitFor(() => expect(document.activeElement?.closest('[role=dialog]')?.ariaLabel).toBe(name));
	return screen;
};

test('holds the focus, and gives it back', async () => {
	await open(
		<Opener>
			<button type="button">One</button>
			<button type="button">Two</button>
		</Opener>,
	);
	// From One, the Tabs reach Two, the close button and, round the end, One again; Shift+Tab then
	// goes round the start to the close button.
	const reached = [focused()];
	for (const key of ['{Tab}', '{Tab}', '{Tab}', '{Shift>}{Tab}{/Shift}']) {
		await press(key);
		reached.push(focused());
	}
	expect(reached).toEqual(['One', 'Two', 'Close modal', 'One', 'Close modal']);
	await press('{Escape}');
	await vi.waitFor(() => expect([dialogs(), focused()]).toEqual([[], 'Open Dialog']));
});

// The field has the focus before the trap's effect runs, so the opener has to be the one
// remembered from the first render.
test('gives it back after a field inside has taken it for itself', async () => {
	await open(
		<Opener>
			{/* biome-ignore lint/a11y/noAutofocus: as fields in dialogs do */}
			<input aria-label="Name" autoFocus />
		</Opener>,
	);
	expect(focused()).toBe('Name');
	await press('{Escape}');
	await vi.waitFor(() => expect(focused()).toBe('Open Dialog'));
});

// Next has opened Second but leaves the page with First, so the way back has to go on to First's
// own opener.
test('gives it back to what opened the first of two dialogs, of which one followed the other', async () => {
	function Steps() {
		const [step, setStep] = useState(0);
		return (
			<>
				<button type="button" onClick={() => setStep(1)}>
					Open First
				</button>
				<Modal open={step === 1} aria-label="First">
					<button type="button" onClick={() => setStep(2)}>
						Next
					</button>
				</Modal>
				<Modal open={step === 2} setOpen={() => setStep(0)} aria-label="Second" />
			</>
		);
	}
	const screen = await open(<Steps />, 'First');
	await screen.getByText('Next').click();
	// First must be gone completely, or Next would still be on the page when Second closes.
	await vi.waitFor(() => expect(dialogs()).toEqual(['Second']));
	await press('{Escape}');
	await vi.waitFor(() => expect([dialogs(), focused()]).toEqual([[], 'Open First']));
});

test('whoever is quicker than what fades out ends up on the control behind it', async () => {
	function Steps() {
		const [step, setStep] = useState('');
		return (
			<>
				<Menu
					trigger={<button type="button">Menu</button>}
					open={step === 'menu'}
					setOpen={() => setStep(step === 'menu' ? '' : 'menu')}
				>
					<MenuItem onClick={() => setStep('first')}>Open First</MenuItem>
				</Menu>
				<Modal open={step === 'first'} aria-label="First">
					<button type="button" onClick={() => setStep('second')}>
						Next
					</button>
				</Modal>
				<Modal open={step === 'second'} setOpen={() => setStep('')} aria-label="Second" />
			</>
		);
	}
	const screen = await render(<Steps />);
	screen.getByText('Menu').element().focus();
	const go = async (name: string) => {
		// Clicks whatever has the focus, so each step also proves that the one before has put it
		// on a working control.
		(document.activeElement as HTMLElement).click();
		// Polled each millisecond, because the next click has to come before the previous layer
		// has faded out.
		await vi.waitFor(() => expect(focused()).toBe(name), { interval: 1 });
	};
	for (const name of ['Open First', 'Next', 'Close modal']) await go(name);
	await go('Menu');
	// Makes sure of the premise: Next is still on the page, but First is inert by now and must not
	// get the focus back.
	expect(dialogs()).toContain('First');
	await vi.waitFor(() => expect([dialogs(), focused()]).toEqual([[], 'Menu']));
});

// The opener goes with its panel as the dialog opens, and no other dialog is around it, so what
// remains is the tab of the panel now shown.
test('leaves the focus on the tab to which it has led', async () => {
	function Tabs() {
		const [name, setName] = useState('First');
		const [isOpen, setIsOpen] = useState(false);
		const lead = () => {
			setName('Second');
			setIsOpen(true);
		};
		return (
			<>
				{['First', 'Second'].map(tab => (
					<button key={tab} type="button" role="tab" aria-controls={tab}>
						{tab}
					</button>
				))}
				<div key={name} role="tabpanel" id={name}>
					{name === 'First' && (
						<button type="button" onClick={lead}>
							Open Dialog
						</button>
					)}
					Content
				</div>
				<Modal open={isOpen} setOpen={setIsOpen} aria-label="Dialog" />
			</>
		);
	}
	await open(<Tabs />);
	await press('{Escape}');
	await vi.waitFor(() => expect([dialogs(), focused()]).toEqual([[], 'Second']));
});

test('leaves the focus to the field that has come in the place of the opener', async () => {
	function Question() {
		const [step, setStep] = useState('');
		const answer = async () => {
			setStep('answered');
			// Splits the answer into two updates: the dialog starts to close while its opener
			// still exists, and only then does the field replace it.
			await null;
			setStep('going on');
		};
		return (
			<>
				<button type="button" role="tab" aria-controls="panel">
					Tab
				</button>
				<div role="tabpanel" id="panel">
					{step === 'going on' ? (
						// biome-ignore lint/a11y/noAutofocus: it is what the user has asked for
						<input autoFocus aria-label="Field" />
					) : (
						<button type="button" onClick={() => setStep('asked')}>
							Open Dialog
						</button>
					)}
				</div>
				<Modal open={step === 'asked'} setOpen={answer} aria-label="Dialog" />
			</>
		);
	}
	await open(<Question />);
	await press('{Escape}');
	await vi.waitFor(() => expect(dialogs()).toEqual([]));
	// Not waited for: the returning focus must have left the field alone by the time the dialog is
	// gone.
	expect(focused()).toBe('Field');
});

// The page has an element with the same id ahead of the dialog's. The whole selector list has to
// be confined to the modal; if only its first part were, "#start" would find the page's button.
test('starts on the asked element of its own, or on the close button when there is nothing else', async () => {
	const screen = await render(
		<>
			<button type="button" id="start">
				Page
			</button>
			<Opener name="Asked" initialFocus="#missing, #start">
				<button type="button">Other</button>
				<button type="button" id="start">
					Start
				</button>
			</Opener>
			<Opener name="Empty">Nothing to do</Opener>
		</>,
	);
	for (const [name, first] of [
		['Asked', 'Start'],
		['Empty', 'Close modal'],
	]) {
		await screen.getByText(`Open ${name}`).click();
		await vi.waitFor(() => expect(focused()).toBe(first));
		await screen.getByLabelText('Close modal').click();
		// Two dialogs on the page would make the label of the close button ambiguous in the next
		// round.
		await vi.waitFor(() => expect(dialogs()).toEqual([]));
	}
});

test('Escape closes what was opened last, and only that', async () => {
	const screen = await open(
		<>
			<Opener name="Lower">
				<Menu trigger={<button type="button">Menu</button>}>
					<MenuItem>Item</MenuItem>
				</Menu>
			</Opener>
			<Opener name="Upper" />
		</>,
		'Lower',
	);
	await screen.getByText('Menu').click();
	await expect.element(screen.getByText('Item')).toBeVisible();
	// The first Escape belongs to the menu; Lower doesn't listen while a popover inside it is
	// open.
	await press('{Escape}');
	await vi.waitFor(() => expect(screen.getByText('Item').query()).toBeNull());
	expect([dialogs(), focused()]).toEqual([['Lower'], 'Menu']);

	// Clicked by script, since Lower's backdrop covers the button. Such a click doesn't move the
	// focus either, which is why it returns to Menu and not to this button.
	(screen.getByText('Open Upper').element() as HTMLElement).click();
	await vi.waitFor(() => expect(dialogs()).toEqual(['Lower', 'Upper']));
	await vi.waitFor(() => expect(focused()).toBe('Close modal'));
	await press('{Escape}');
	await vi.waitFor(() => expect([dialogs(), focused()]).toEqual([['Lower'], 'Menu']));

	await press('{Enter}');
	await expect.element(screen.getByText('Item')).toBeVisible();
	await press('{Escape}');
	await press('{Escape}'); // while the menu still fades
	await vi.waitFor(() => expect(dialogs()).toEqual([]));
});

test('asks before it closes', async () => {
	const setOpen = vi.fn();
	const screen = await render(<Modal open setOpen={setOpen} shouldClose={() => false} />);
	await press('{Escape}');
	await screen.getByLabelText('Close modal').click();
	expect(setOpen).not.toHaveBeenCalled();
	await screen.rerender(<Modal open setOpen={setOpen} />);
	// An Escape that is part of composing text belongs to the input method and must not close
	// anything.
	document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', isComposing: true }));
	expect(setOpen).not.toHaveBeenCalled();
	await press('{Escape}');
	expect(setOpen).toHaveBeenCalledExactlyOnceWith(false);
});

test('lets clicks and keys into layers that lie over it', async () => {
	const chosen = vi.fn();
	const anchor = createRef<HTMLElement>();
	const Page = ({ hasMenu }: { hasMenu: boolean }) => (
		<>
			<i ref={anchor as never} />
			<Menu open={hasMenu} setOpen={() => {}} refEl={anchor}>
				<MenuItem onClick={() => chosen('first')}>First</MenuItem>
				<MenuItem onClick={() => chosen('second')}>Second</MenuItem>
			</Menu>
			<Opener>
				<button type="button" onClick={() => chosen('wrong')}>
					Inside
				</button>
			</Opener>
		</>
	);
	const screen = await open(<Page hasMenu={false} />);
	await screen.rerender(<Page hasMenu />);
	await screen.getByText('First').click();
	// If the trap held on to the focus, Enter could press Inside and add "wrong" to the calls.
	await press('{ArrowDown}{ArrowDown}{Enter}');
	expect(chosen.mock.calls.flat()).toEqual(['first', 'second']);
	await screen.rerender(<Page hasMenu={false} />);
	// With the menu gone the trap has to work again and lead the focus back into the dialog.
	await press('{Tab}');
	await vi.waitFor(() => expect(document.activeElement?.closest('[role=dialog]')).not.toBeNull());
});

test('does once what a double click asks for, and keeps its forms to itself', async () => {
	// React events bubble through portals, so the inner form's submit would reach the outer one
	// unless the modal stopped it. The default is prevented so that a failure doesn't navigate
	// away from the test.
	const [confirmed, submitted] = [vi.fn(), vi.fn(event => event.preventDefault())];
	const Page = () => {
		const [isOpen, setIsOpen] = useState(true);
		return (
			<form onSubmit={submitted}>
				<Modal open={isOpen} aria-label="Drop">
					<form onSubmit={event => event.preventDefault()}>
						<button type="submit">Submit</button>
					</form>
					<button
						type="button"
						onClick={() => {
							confirmed();
							setIsOpen(false);
						}}
					>
						Drop
					</button>
				</Modal>
			</form>
		);
	};
	const screen = await render(<Page />);
	await screen.getByText('Submit').click();
	await screen.getByText('Drop').dblClick();
	// One confirmation from two clicks, and no submit of the outer form.
	expect([confirmed.mock.calls.length, submitted.mock.calls.length]).toEqual([1, 0]);
});

test('keys that were pressed while the page was busy do nothing more in a dialog that closes', async () => {
	const confirmed = vi.fn();
	const Page = () => {
		const [isOpen, setIsOpen] = useState(true);
		const confirm = () => {
			confirmed();
			setIsOpen(false);
		};
		return (
			<Modal open={isOpen} aria-label="Drop" children={<button type="button" onClick={confirm} children="Drop" />} />
		);
	};
	const screen = await render(<Page />);
	const button = screen.getByText('Drop').element() as HTMLElement;
	for (let presses = 0; presses < 3; presses++) {
		// A scripted click ignores pointer-events, so the style that covers double clicks is no
		// help: the modal itself has to swallow the second and third.
		button.click(); // as Enter does
		// Gives React the chance to render the closed state between two presses.
		await Promise.resolve();
	}
	expect(confirmed).toHaveBeenCalledOnce();
});
