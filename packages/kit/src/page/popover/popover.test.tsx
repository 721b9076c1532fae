/*
 * Renders popovers in a real browser and checks their measured boxes, the element they live in and
 * the order of their callbacks. `Example` puts an open popover of 40 by 30 pixels into a fixed
 * reference of 100 by 20 at 200, 200, so the expected places can be worked out by hand. Positions
 * and transitions settle after the render, which is why those checks are retried.
 */
import { type CSSProperties, createRef } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { PopoverPropsProvider, PopoverProvider, RenderMode, usePopoverOpenState } from '../foundation/popover-context';
import { PalisadeProvider } from '../foundation/provider';
import { Align, Justify } from './placement';
import { Popover, type PopoverProps } from './popover';

/**
 * Searches the whole document, because a portal takes the popover out of the rendered tree.
 */
const content = () => document.querySelector<HTMLElement>('[data-testid=popover]');
const Example = ({ at, ...props }: PopoverProps & { at?: CSSProperties }) => (
	<div data-testid="reference" style={{ position: 'fixed', left: 200, top: 200, width: 100, height: 20, ...at }}>
		<Popover data-testid="popover" active {...props}>
			{props.children ?? <div style={{ width: 40, height: 30 }} />}
		</Popover>
	</div>
);
// By default the popover goes below with the left edges in line: 200 + 20 + 4 of spacing gives a
// top of 224. At the top with 10 of spacing it is 200 - 30 - 10 = 160, and the middle is at 200 +
// (100 - 40) / 2 = 230. A spacing of 0 counts as not set, so the third row still has the 4: 200 +
// 100 + 4 = 304.
test.each<[Partial<PopoverProps>, [number, number]]>([
	[{}, [200, 224]],
	[{ align: 'top', justify: 'middle', spacing: 10 }, [230, 160]],
	[{ align: 'right', justify: 'end', spacing: 0 }, [304, 190]],
	[{ align: 'left', justify: 'start' }, [156, 200]],
	[{ align: 'center-horizontal', justify: 'start' }, [230, 200]],
	[{ align: 'center-vertical', justify: 'end' }, [260, 195]],
])('stands where it is asked to: %o', async (props, place) => {
	const modes = Object.values(RenderMode);
	await render(modes.map(mode => <Example key={mode} {...props} renderMode={mode} />));
	// The box includes the scale and shift of the opening animation, so the numbers match only
	// once that has ended.
	await vi.waitFor(() => {
		const boxes = [...document.querySelectorAll('[data-testid=popover]')].map(box => box.getBoundingClientRect());
		expect(boxes.map(({ left, top }) => [left, top])).toEqual(modes.map(() => place));
	});
});

test('stays inside the window, whichever edge it opens at', async () => {
	// `auto` releases the side that `Example` sets; with a fixed width or height, `left` and `top`
	// would otherwise win over `right` and `bottom`.
	const edges: CSSProperties[] = [{ left: 0 }, { left: 'auto', right: 0 }, { top: 0 }, { top: 'auto', bottom: 0 }];
	for (const at of edges) {
		for (const align of Object.values(Align)) {
			for (const justify of Object.values(Justify)) {
				const { unmount } = await render(<Example at={at} align={align} justify={justify} />);
				await vi.waitFor(() => {
					const { left, top, right, bottom } = (content() as HTMLElement).getBoundingClientRect();
					// The smallest distance to the four edges of the window, negative as soon as
					// one is crossed.
					expect(Math.min(left, top, window.innerWidth - right, window.innerHeight - bottom)).toBeGreaterThanOrEqual(0);
				});
				// `content` finds the first match, so each popover has to go before the next is
				// rendered.
				await unmount();
			}
		}
	}
});

test('tells its place to its children', async () => {
	await render(
		<Example align="bottom" at={{ top: 'auto', bottom: 0 }}>
			{({ align, justify, referenceElPos: { left, width, height } }) => `${[align, justify, left, width, height]}`}
		</Example>,
	);
	// There is no room below, so `bottom` has become `top`. The reference's own top is left out,
	// as it depends on the height of the window.
	await vi.waitFor(() => expect(content()?.textContent).toBe('top,start,200,100,20'));
});

test('lives where its settings say, and leaves nothing behind', async () => {
	const home = document.createElement('section');
	document.body.append(home);
	const portalRef = createRef<HTMLElement>();
	const parentOf = async (page: React.ReactNode) => {
		const { unmount } = await render(page);
		const parent = content()?.parentElement;
		await unmount();
		// `isConnected` is read after the unmount: a given container stays in the document, a
		// created element is gone.
		return [parent?.tagName, parent?.className, parent?.isConnected];
	};
	expect(await parentOf(<Example renderMode="portal" portalContainer={home} portalClassName="own" />)).toEqual([
		'SECTION',
		'',
		true,
	]);
	expect(await parentOf(<Example renderMode="portal" portalClassName="own" portalRef={portalRef} />)).toEqual([
		'DIV',
		'own',
		false,
	]);
	// The forced top layer wins over the portal that the enclosing component asks for, and the
	// z-index is dropped with it.
	const inTopLayer = (
		<PalisadeProvider forceUseTopLayer>
			<PopoverPropsProvider renderMode="portal" portalContainer={home} popoverZIndex={5}>
				<Example />
			</PopoverPropsProvider>
		</PalisadeProvider>
	);
	await render(inTopLayer);
	await vi.waitFor(() => expect(content()?.matches(':popover-open')).toBe(true));
	expect([home.childElementCount, content()?.style.zIndex]).toEqual([0, '']);
	home.remove();
});

test('tells what it does, and the component around it that it is open', async () => {
	const told: string[] = [];
	const tell = (name: string) => () => told.push(name);
	const Around = ({ active, other }: { active: boolean; other: boolean }) => {
		const Shown = () => <output>{String(usePopoverOpenState().isPopoverOpen)}</output>;
		return (
			<PopoverProvider>
				<Shown />
				<Example active={active} onEnter={tell('enter')} onEntered={tell('entered')} onExited={tell('exited')} />
				{other && <Popover active>other</Popover>}
			</PopoverProvider>
		);
	};
	const page = await render(<Around active={false} other={false} />);
	const state = page.getByRole('status');
	await expect.element(state).toHaveTextContent('false');
	await page.rerender(<Around active other />);
	await vi.waitFor(() => expect(told).toEqual(['enter', 'entered']));
	await expect.element(state).toHaveTextContent('true');
	// The second popover is still open, so the state has to stay true when the first one closes.
	await page.rerender(<Around active={false} other />);
	await vi.waitFor(() => expect([content(), told.at(-1)]).toEqual([null, 'exited']));
	await expect.element(state).toHaveTextContent('true');
	// This removes a popover that is still active, so its report has to be taken back on unmount.
	await page.rerender(<Around active={false} other={false} />);
	await expect.element(state).toHaveTextContent('false');
});
