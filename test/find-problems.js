// Runs in the window, after axe-core. Finds what is cut off and what scrolls for nothing, beside what axe-core finds.

/** What moves what it holds by means of its own: nothing there is out of reach. */
const movable = '.ag-root, .react-flow, .leaflet-container';
/** Titles of tabs in the background, types beside a value that is edited, and what belongs to a disabled checkbox */
const paleByDesign =
	'.workspace-tab-title, [data-testid=ferrule-document-type-editor], :has(> label [type="checkbox"][aria-disabled="true"]) > [data-palid="pal-description"]';
/** Keeps room for what it may have to say. */
const spacious = '[data-testid=insert-document-modal], .cm-editor, :has(> [role=tablist])';
/** Also not made transparent, as a folded sidebar is */
const drawn = { opacityProperty: true, visibilityProperty: true };
const isHiddenAway = ({ width, height }) => width <= 1 || height <= 1;

function describe(element) {
	const text = (element.ariaLabel || element.placeholder || element.textContent || '').trim().slice(0, 40);
	const path = [];
	for (let at = element; at && path.length < 4; at = at.parentElement)
		path.unshift(at.dataset?.testid ? `[${at.dataset.testid}]` : (at.role ?? at.localName));
	return `${path.join(' > ')} "${text}"`;
}

/** The texts and controls that are drawn, with their places. */
function* findContents(root, others = 'img') {
	const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
	const range = document.createRange();
	while (walker.nextNode()) {
		const node = walker.currentNode;
		const isText = node.nodeType === Node.TEXT_NODE;
		if (
			isText
				? !node.data.trim()
				: !node.matches('button, input, select, textarea, a, [tabindex="0"]') && !node.matches(others)
		)
			continue;
		const element = isText ? node.parentElement : node;
		if (!element.checkVisibility(drawn)) continue;
		if (element.closest(`option, script, style, ${movable}`)) continue;
		range.selectNodeContents(node);
		const box = (isText ? range : node).getBoundingClientRect();
		if (!isHiddenAway(box)) yield { element, isText, box };
	}
}

/** The next element outwards that can clip this one. */
function getClipper(element) {
	const { position } = getComputedStyle(element);
	if (position === 'fixed') return null;
	let outer = element.parentElement;
	if (position === 'absolute')
		while (outer && getComputedStyle(outer).position === 'static') outer = outer.parentElement;
	return outer;
}

/** How much of a text or control nobody can ever see, or undefined. */
function findCut({ element, isText, box }) {
	const spare = isText ? 2 : 6; // a control may take clicks a little beyond what is drawn of it
	let { left, right, top, bottom } = box;
	let outer = isText ? element : getClipper(element);
	for (; outer && outer !== document.documentElement; outer = getClipper(outer)) {
		const style = getComputedStyle(outer);
		const area = outer.getBoundingClientRect();
		if (isHiddenAway(area) && style.overflowX !== 'visible') return;
		if (style.clip !== 'auto' || style.clipPath !== 'none') return;
		if (style.textOverflow === 'ellipsis' || style.webkitLineClamp !== 'none') return;
		if (/auto|scroll/.test(style.overflowX)) [left, right] = [area.left, area.right];
		else if (style.overflowX !== 'visible' && (left < area.left - spare || right > area.right + spare))
			return `${Math.round(Math.max(area.left - left, right - area.right))} px wide, by ${describe(outer)}`;
		if (/auto|scroll/.test(style.overflowY)) [top, bottom] = [area.top, area.bottom];
		else if (style.overflowY !== 'visible' && (top < area.top - spare || bottom > area.bottom + spare))
			return `${Math.round(Math.max(area.top - top, bottom - area.bottom))} px high, by ${describe(outer)}`;
	}
	if (left < -spare || right > innerWidth + spare) return `${Math.round(Math.max(-left, right - innerWidth))} px wide`;
	if (top < -spare || bottom > innerHeight + spare)
		return `${Math.round(Math.max(-top, bottom - innerHeight))} px high`;
}

/** Areas that scroll although all that they hold is in sight, or that show next to nothing of it. */
function* findScrolling() {
	for (const element of document.querySelectorAll('body, body *')) {
		const tooHigh = element.scrollHeight - element.clientHeight;
		const tooWide = element.scrollWidth - element.clientWidth;
		if (
			(tooHigh < 2 && tooWide < 2) ||
			!element.clientHeight ||
			element.closest(`textarea, input, ${spacious}, ${movable}`)
		)
			continue;
		const { overflowX, overflowY } = getComputedStyle(element);
		const [down, across] = [/auto|scroll/.test(overflowY) && tooHigh > 1, /auto|scroll/.test(overflowX) && tooWide > 1];
		if ((!down && !across) || !element.checkVisibility(drawn)) continue;
		const area = element.getBoundingClientRect();
		const boxes = [
			...[...findContents(element, 'img, svg')].map(({ box }) => box),
			...[...element.querySelectorAll(movable)].map(each => each.getBoundingClientRect()),
		];
		if (down && Math.max(...boxes.map(({ bottom }) => bottom)) + element.scrollTop <= area.bottom)
			yield `scrolls ${tooHigh} px down for nothing: ${describe(element)}`;
		if (across && Math.max(...boxes.map(({ right }) => right)) + element.scrollLeft <= area.right)
			yield `scrolls ${tooWide} px across for nothing: ${describe(element)}`;
		if (down && element.clientHeight < 60 && tooHigh > 10)
			yield `shows only ${element.clientHeight} px of ${element.scrollHeight}: ${describe(element)}`;
	}
}

const nextFrame = () => new Promise(done => requestAnimationFrame(done));

/** Where somebody without a mouse would be lost, or somebody with a large print had to scroll to and fro. */
async function findDetours() {
	const problems = [];
	const isOutside = dialog => dialog && !dialog.contains(document.activeElement);
	const findDialog = () => [...document.querySelectorAll('[aria-modal=true]')].at(-1);
	// One that has just opened is still to get the focus.
	for (let frame = 0; frame < 60 && isOutside(findDialog()); frame++) await nextFrame();
	if (isOutside(findDialog())) problems.push(`the focus is outside of the dialog: ${describe(findDialog())}`);
	const { scrollWidth, clientWidth } = document.querySelector('main').parentElement;
	if (scrollWidth > clientWidth + 1) problems.push('the window scrolls sideways');
	return problems;
}

/** Colours, sizes and menus may still be on their way. */
async function waitForRest() {
	for (let frame = 0; frame < 2; frame++) await nextFrame();
	const isEndless = ({ effect }) => effect?.getComputedTiming().endTime === Number.POSITIVE_INFINITY;
	const moving = document.getAnimations().filter(animation => !isEndless(animation));
	await Promise.allSettled(moving.map(({ finished }) => finished));
}

const toLine = ({ id, nodes }) =>
	nodes.map(({ html, any, all, none }) => `${id}: ${html.slice(0, 200)} ${[...any, ...all, ...none][0]?.message}`);

/** The other theme has other colours; all else is the same. */
// biome-ignore lint/correctness/noUnusedVariables: the test calls it
async function findProblems({ onlyColors }) {
	await waitForRest();
	const { violations } = await axe.run(
		{ exclude: paleByDesign },
		{
			resultTypes: ['violations'],
			...(onlyColors && { runOnly: ['color-contrast'] }),
			rules: {
				region: { enabled: false },
				// The Tab key finds them in Chromium.
				'scrollable-region-focusable': { enabled: false },
				// Cards are named by their titles alone, links that say "Learn More" by their section.
				'label-content-name-mismatch': { enabled: false },
			},
		},
	);
	// Tabs hold their own close button.
	const isTab = line => /^nested-interactive:.* data-testid="workspace-tab/.test(line);
	const problems = violations.flatMap(toLine).filter(line => !isTab(line));
	if (onlyColors) return problems;
	const cuts = [...findContents(document.body)].map(content => [describe(content.element), findCut(content)]);
	for (const [name, cut] of cuts) if (cut) problems.push(`cut off: ${name}, ${cut}`);
	return [...new Set([...problems, ...findScrolling(), ...(await findDetours())])];
}
