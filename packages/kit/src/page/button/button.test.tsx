/*
 * Checks in a browser how buttons behave under keys and clicks: disabled ones, ones in a form,
 * links, and ones that load. Each test renders its own small tree, acts on it, then compares the
 * handlers' calls or the resulting page.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Icon } from '../icon/icon';
import { IconButton } from '../icon-button/icon-button';
import { Button } from './button';

test.each([
	['Button', Button],
	['IconButton', IconButton],
])('a disabled %s can be focused, but does nothing', async (_, Component) => {
	// onSubmit prevents the default so that a submission, should one happen, is recorded and
	// doesn't leave the page.
	const [onClick, onSubmit] = [vi.fn(), vi.fn(event => event.preventDefault())];
	const screen = await render(
		<form onSubmit={onSubmit}>
			<input aria-label="Name" />
			<Component type="submit" disabled onClick={onClick} aria-label="Save" />
			<Component href="#gone" disabled aria-label="Go" />
		</form>,
	);
	await screen.getByLabelText('Name').click();
	// Enter in the input would submit the form through its submit button; the rest tries Enter and
	// Space on Save, then Enter on Go. Reaching Go takes two Tabs, which also proves that Save
	// takes focus.
	await userEvent.keyboard('{Enter}{Tab}{Enter} {Tab}{Enter}');
	expect(document.activeElement?.ariaLabel).toBe('Go');
	expect([onClick.mock.calls, onSubmit.mock.calls, location.hash]).toEqual([[], [], '']);
});

test('is a button that submits nothing by itself, or a link', async () => {
	const onSubmit = vi.fn();
	const screen = await render(
		<form onSubmit={onSubmit}>
			<Button>Do</Button>
			<Button href="/docs">Read</Button>
		</form>,
	);
	await screen.getByRole('button', { name: 'Do' }).click();
	expect(onSubmit).not.toHaveBeenCalled();
	await expect.element(screen.getByRole('link', { name: 'Read' })).toHaveAttribute('href', '/docs');
});

test('keeps width and name while it loads, and grows ripples only when it can be clicked', async () => {
	const Spinner = ({ className }: { className?: string }) => <Icon glyph="Refresh" className={className} />;
	const Page = (props: { isLoading?: boolean; disabled?: boolean }) => (
		<Button loadingIndicator={<Spinner />} leftGlyph={<Icon glyph="Plus" />} {...props}>
			Add a document
		</Button>
	);
	const screen = await render(<Page />);
	const button = screen.getByRole('button', { name: 'Add a document' });
	const width = (button.element() as HTMLElement).offsetWidth;
	const ripples = () => document.querySelectorAll('.pal-ui-ripple').length;
	await screen.rerender(<Page isLoading />);
	await button.click();
	expect([(button.element() as HTMLElement).offsetWidth, ripples()]).toEqual([width, 0]);
	await screen.rerender(<Page disabled />);
	// Forced, as a click would otherwise wait for the button to count as enabled.
	await button.click({ force: true });
	expect(ripples()).toBe(0);
	await screen.rerender(<Page />);
	await button.click();
	expect(ripples()).toBe(1);
});
