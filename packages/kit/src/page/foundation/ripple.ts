/*
 * Grows a fading disc from the point of a click. `registerRipple` notes an element with its
 * colour, and the first call also installs the one click listener and the style sheet that serve
 * all elements. `showRipple` then looks up the target of each click. The shared state is put on
 * `window` as the module loads, so loading it needs a browser.
 */
import { motionDurations } from '../tokens/tokens';

interface RippleOptions {
	backgroundColor: string;
}

declare global {
	interface Window {
		__PALISADE_UTILS__?: { modules: Record<string, unknown> };
	}
}

/**
 * The map is weak, so an element that is dropped without being unregistered can still be
 * collected.
 */
const state = {
	setRippleListener: false,
	registeredRippleElements: new WeakMap<EventTarget, RippleOptions>(),
};
window.__PALISADE_UTILS__ ??= { modules: {} };
window.__PALISADE_UTILS__.modules['@palisade-ui/ripple'] = state;

const rules = `
@keyframes pal-ui-ripple {
	from { opacity: 1; }
	to { transform: scale(2); opacity: 0; transition: opacity ${motionDurations.slower}ms; }
}
.pal-ui-ripple {
	position: absolute;
	border-radius: 100%;
	transform: scale(0.2);
	opacity: 0;
	pointer-events: none;
	z-index: -1;
	animation: pal-ui-ripple 0.75s ease-out;
}
@media (prefers-reduced-motion: reduce) {
	.pal-ui-ripple { animation: none; transform: none; }
}`;

function showRipple({ target, clientX, clientY }: MouseEvent) {
	const options = target && state.registeredRippleElements.get(target);
	if (!options) return;
	const { top, left, width, height } = (target as HTMLElement).getBoundingClientRect();
	// The disc is centred on the click. For an element of 100 by 40 at left 10, top 20 and a click
	// at (30, 40), `side` is 100 and both `top` and `left` become -30px.
	const side = Math.max(width, height);
	const disc = document.createElement('span');
	disc.className = 'pal-ui-ripple';
	Object.assign(disc.style, {
		width: `${side}px`,
		height: `${side}px`,
		top: `${clientY - top - side / 2}px`,
		left: `${clientX - left - side / 2}px`,
		backgroundColor: options.backgroundColor,
	});
	(target as HTMLElement).append(disc);
	// As long as the animation's 0.75s in `rules`; the two must change together.
	setTimeout(() => disc.remove(), 750);
}

/** Clicks on the element itself, not on its children, grow a disc in it until the returned function is called. */
export function registerRipple(element: HTMLElement, options: RippleOptions): () => void {
	state.registeredRippleElements.set(element, options);
	if (!state.setRippleListener) {
		state.setRippleListener = true;
		document.addEventListener('click', showRipple, { passive: true });
		const style = document.createElement('style');
		style.textContent = rules;
		document.head.append(style);
	}
	// Only the element is forgotten. The listener and the style sheet stay, as `setRippleListener`
	// is never reset.
	return () => state.registeredRippleElements.delete(element);
}
