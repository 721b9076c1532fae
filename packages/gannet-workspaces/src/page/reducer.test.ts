/*
 * Tests the tab reducer through strips written as text, such as "one/db.a#Schema* two", where the
 * star marks the active tab. `createStrip` turns a text into a state, an action is applied, and
 * `describeStrip` turns the result back, so a failure reads as two short lines. Guards and unsaved
 * work are registered outside the state under a tab's id, so the tests that use them also remove
 * them. The rest covers how a tab record begins and when tabs of the same name need telling apart.
 */
import { protectWork } from '@gannet/gannet-components/page';
import { expect, test } from 'vitest';
import { getInitialState, type WorkspacesAction, type WorkspacesState, workspacesReducer } from './reducer';
import { addTabGuard, clearTabGuards } from './tab-guards';
import {
	type CollectionSubtab,
	createTabRecord,
	findDistinctions,
	type Workspace,
	type WorkspaceTabRecord,
} from './workspace';

/** Reads "Welcome", "one" (the databases of that connection), "one/db", "one/db.a" and "one/db.a#Schema". */
function parse(text: string): Workspace {
	if (text === 'Welcome' || text === 'My Queries') return { type: text };
	// "one/db.a#Schema" gives the connection "one", the namespace "db.a" and the sub-tab "Schema".
	// Only the first dot matters: "db.a.b" is a collection too. Without "#" the sub-tab stays
	// undefined and the record picks its own.
	const [, connectionId = '', namespace = '', subTab] = /^(\w+)(?:\/([^#]+))?(?:#(\w+))?$/.exec(text) ?? [];
	if (!namespace) return { type: 'Databases', connectionId };
	if (!namespace.includes('.')) return { type: 'Collections', connectionId, namespace };
	return { type: 'Collection', connectionId, namespace, initialSubtab: subTab as CollectionSubtab };
}

function describe(tab: WorkspaceTabRecord): string {
	if (!('connectionId' in tab)) return tab.type;
	if (tab.type === 'Databases') return tab.connectionId;
	// Documents goes unmentioned, as it is where a plain collection begins; thus "one/db.a"
	// survives the way there and back.
	const subTab = tab.type === 'Collection' && tab.subTab !== 'Documents' ? `#${tab.subTab}` : '';
	return `${tab.connectionId}/${'namespace' in tab && tab.namespace}${subTab}`;
}

/** Makes a strip of a text in which the active tab has a star. */
function createStrip(text: string): WorkspacesState {
	// Names are split at spaces, so "My Queries" cannot stand in a strip to start from; "My" alone
	// is a connection of that name. An empty text gives no tabs.
	const names = text.split(' ').filter(Boolean);
	const state = getInitialState(names.map(name => parse(name.replace('*', ''))));
	// Without a star `findIndex` gives -1, no tab is found there, and none is active.
	return { ...state, activeTabId: state.tabs[names.findIndex(name => name.endsWith('*'))]?.id ?? null };
}

/**
 * The star goes by id, which tells two tabs of the same collection apart.
 */
const describeStrip = ({ tabs, activeTabId }: WorkspacesState) =>
	tabs.map(tab => describe(tab) + (tab.id === activeTabId ? '*' : '')).join(' ');

const open = (text: string, newTab = false): WorkspacesAction => ({
	type: 'gannet-workspaces/OpenWorkspace',
	workspace: parse(text),
	newTab,
});
/**
 * Ids are made along with the tabs, so an action that names tabs can only be built once the strip
 * exists.
 */
type Action = WorkspacesAction | ((state: WorkspacesState) => WorkspacesAction);
const close =
	(...indexes: number[]) =>
	({ tabs }: WorkspacesState): WorkspacesAction => ({
		type: 'gannet-workspaces/CloseTabs',
		tabIds: indexes.map(index => tabs[index].id),
	});
/**
 * With a namespace the tab gives way to that database, with null to the connection's list of
 * databases. The cast admits any tab, whatever type the action asks for.
 */
const fallBack =
	(index: number, fallbackNamespace: string | null) =>
	({ tabs }: WorkspacesState): WorkspacesAction => ({
		type: 'gannet-workspace/OpenFallbackWorkspace',
		toReplace: tabs[index] as never,
		fallbackNamespace,
	});
const connectionId = 'one';

// Each row holds a strip, an action and the strip expected after it. Several rows have near
// misses, which must stay: "db.ab" and "db.a.b" beside "db.a", "db2" beside "db", and the same
// names on connection "two".
test.each<[rule: string, before: string, action: Action, after: string]>([
	['an untouched tab is replaced', 'Welcome*', open('one'), 'one*'],
	['a tab of another connection is not', 'one* Welcome', open('two/db'), 'one two/db* Welcome'],
	['an open tab is shown again, with its sub-tab', 'one/db.a#Schema one*', open('one/db.a'), 'one/db.a#Schema* one'],
	['an open tab can be opened twice', 'one/db.a* one', open('one/db.a', true), 'one/db.a one/db.a* one'],
	['the first tab of all', '', open('one'), 'one*'],

	['closing shows the tab at the right', 'one two* x', close(1), 'one x*'],
	['closing the last tab shows the one before', 'one two x*', close(2), 'one two*'],
	['closing skips what closes as well', 'one two* My x', close(1, 2), 'one x*'],
	['closing another tab changes nothing else', 'one two* x', close(0), 'two* x'],
	['closing the only tab leaves none', 'one*', close(0), ''],

	['next', 'one* two', { type: 'gannet-workspaces/SelectNextTab' }, 'one two*'],
	['next after the last', 'one two*', { type: 'gannet-workspaces/SelectNextTab' }, 'one* two'],
	['previous before the first', 'one* two x', { type: 'gannet-workspaces/SelectPreviousTab' }, 'one two x*'],
	['next without tabs', '', { type: 'gannet-workspaces/SelectNextTab' }, ''],
	['previous without tabs', '', { type: 'gannet-workspaces/SelectPreviousTab' }, ''],
	['moved', 'one* two x', { type: 'gannet-workspaces/MoveTab', fromIndex: 0, toIndex: 2 }, 'two x one*'],
	['duplicated', 'one two* x', { type: 'gannet-workspaces/DuplicateTab', atIndex: 0 }, 'one one* two x'],
	[
		'copied to the end',
		'one/db.a#Schema* x',
		{ type: 'gannet-workspaces/OpenTabFromCurrentActive', defaultTab: { type: 'My Queries' } },
		'one/db.a#Schema x one/db.a#Schema*',
	],
	[
		'nothing to copy',
		'',
		{ type: 'gannet-workspaces/OpenTabFromCurrentActive', defaultTab: { type: 'My Queries' } },
		'My Queries*',
	],

	[
		'a renamed collection keeps its tabs',
		'one/db.a#Schema* one/db.ab two/db.a one/db.a',
		{ type: 'gannet-workspaces/CollectionRenamed', connectionId, from: 'db.a', to: 'db.b' },
		'one/db.b#Schema* one/db.ab two/db.a one/db.b',
	],
	[
		'a dropped collection loses its tabs, but not those of another connection',
		'one/db.a* one/db.a.b two/db.a',
		{ type: 'gannet-workspaces/CollectionRemoved', connectionId, namespace: 'db.a' },
		'one/db.a.b* two/db.a',
	],
	[
		'a dropped database loses its tabs, but not those of another connection',
		'one/db one/db.a one/db2.a two/db* two/db.a one',
		{ type: 'gannet-workspaces/DatabaseRemoved', connectionId, namespace: 'db' },
		'one/db2.a two/db* two/db.a one',
	],
	[
		'a closed connection loses its tabs',
		'Welcome one one/db one/db.a* two',
		{ type: 'gannet-workspaces/ConnectionDisconnected', connectionId },
		'Welcome two*',
	],

	['a missing collection gives way to its database', 'one/db.x* two', fallBack(0, 'db'), 'one/db* two'],
	['a missing database gives way to the list', 'one/db.x two*', fallBack(0, null), 'one* two'],
])('%s', (_rule, before, action, after) => {
	const state = createStrip(before);
	// A function gets the very state that is then reduced, so its ids fit.
	const next = workspacesReducer(state, typeof action === 'function' ? action(state) : action);
	expect(describeStrip(next)).toBe(after);
});

// Guards are asked in the order in which they were added, and the first refusal ends the asking.
// Undefined counts as consent, false as refusal; a refused tab stays, and the new one opens at its
// right.
test('what the guards of a tab say counts for other workspaces of the same connection', () => {
	const state = createStrip('one/db.a* two');
	const { id } = state.tabs[0];
	const asked: string[] = [];
	const answer = (name: string, value: unknown) =>
		addTabGuard(id, () => {
			asked.push(name);
			return value;
		});
	answer('consents', undefined);
	expect(describeStrip(workspacesReducer(state, open('one/db')))).toBe('one/db* two');
	const remove = answer('refuses', false);
	answer('is not asked any more', true);
	expect(describeStrip(workspacesReducer(state, open('one/db')))).toBe('one/db.a one/db* two');
	// The first opening asked one guard. The second asked two and stopped at the refusal, so the
	// third guard was never reached.
	expect(asked).toEqual(['consents', 'consents', 'refuses']);

	// The same state is reduced again: only the guards differ, so the tab can be replaced once
	// more.
	remove();
	expect(describeStrip(workspacesReducer(state, open('one/db')))).toBe('one/db* two');
	clearTabGuards(id);
});

test('a tab with unsaved texts outlives its collection, and is no place for it any more', () => {
	const rename = { type: 'gannet-workspaces/CollectionRenamed', connectionId, from: 'db.a', to: 'db.b' } as const;
	const before = createStrip('one/db.a* one/db.a one/db.c');
	const [unsaved, , other] = before.tabs;
	// Marks the first and third tabs as holding unsaved text. The second has none, and so follows
	// the rename and later vanishes with the database.
	const releases = [unsaved, other].map(({ id }) => protectWork(() => 'a text', id));
	const renamed = workspacesReducer(before, rename);
	expect(describeStrip(renamed)).toBe('one/db.a* one/db.b one/db.c');
	expect(renamed.tabs[0]).toEqual({ ...unsaved, lost: { renamedTo: 'db.b' } });
	const dropped = workspacesReducer(renamed, {
		type: 'gannet-workspaces/DatabaseRemoved',
		connectionId,
		namespace: 'db',
	});
	// The new name is forgotten as well, since "db.b" went with its database.
	expect(dropped.tabs).toEqual([
		{ ...unsaved, lost: {} },
		{ ...other, lost: {} },
	]);
	// A collection that has the old name later gets a tab of its own.
	expect(describeStrip(workspacesReducer(dropped, open('one/db.a')))).toBe('one/db.a one/db.a* one/db.c');
	// The protection lives outside the state and would outlast this test.
	for (const release of releases) release();
});

// Identity is what lets subscribers see that nothing happened. The actions show the tab that is
// already active, close nothing, rename on another connection, choose the current sub-tab, and
// replace a tab that is no longer there.
test('a strip that stays the same stays the same object', () => {
	const state = createStrip('one/db.a*');
	const { id } = state.tabs[0];
	const gone = { ...state.tabs[0], id: 'gone' };
	for (const action of [
		open('one/db.a'),
		close()(state),
		{ type: 'gannet-workspaces/CollectionRenamed', connectionId: 'two', from: 'db.a', to: 'db.b' },
		{ type: 'gannet-workspaces/CollectionSubtabSelected', tabId: id, subTab: 'Documents' },
		{ type: 'gannet-workspace/OpenFallbackWorkspace', toReplace: gone, fallbackNamespace: 'db' },
	] as WorkspacesAction[]) {
		expect(workspacesReducer(state, action), action.type).toBe(state);
	}
});

// A pipeline, as text or as stages, leads to Aggregations, but a sub-tab that is asked for by name
// wins.
test.each<[Partial<Workspace>, CollectionSubtab]>([
	[{}, 'Documents'],
	[{ initialPipelineText: '[]' }, 'Aggregations'],
	[{ editViewName: 'db.view', initialPipeline: [] }, 'Aggregations'],
	[{ initialPipelineText: '[]', initialSubtab: 'Indexes' }, 'Indexes'],
])('a collection opened with %o begins on %s', (options, subTab) => {
	const tab = createTabRecord({ type: 'Collection', connectionId, namespace: 'db.a', ...options } as Workspace);
	expect(tab).toMatchObject({ subTab, id: expect.stringMatching(/^[\da-f]{24}$/) });
	// The wish only serves to choose the first `subTab`; kept in the record, it could contradict a
	// later choice.
	expect(tab).not.toHaveProperty('initialSubtab');
});

// Two tabs of the very same collection need nothing, as neither addition would tell them apart. In
// the last row "two/x.a" needs only its connection, while "one/db.a" shares its connection with
// one namesake and not with the other, and so needs both.
test.each([
	['one/db.a one/db.b two/db one', '- - - -'],
	['one/db.a one/db.a one/db', '- - -'],
	['one/db.a two/db.a one/db two/db', 'connection connection connection connection'],
	['one/db.a one/x.a one/db one/x', 'database database - -'],
	['one/db.a one/x.a two/x.a', 'database+connection database+connection connection'],
])('beside their names, the tabs %s need %s', (strip, expected) => {
	const { tabs } = createStrip(strip);
	// The dash keeps a place for a tab that needs nothing, so the answers line up with the strip.
	const needed = tabs.map(tab => {
		const { byDatabase, byConnection } = findDistinctions(tab, tabs);
		return [byDatabase && 'database', byConnection && 'connection'].filter(Boolean).join('+') || '-';
	});
	expect(needed.join(' ')).toBe(expected);
});
