export type { FindOptions } from '../protocol';
export { DesktopRuntime, distribution } from './desktop-runtime';
export type { DesktopWindow } from './desktop-window';
export { waitForLock } from './lock';
export type { MenuItem } from './menu';
export type { OutsideAccess } from './outside-access';
export { openSafeStorage, type SafeStorage } from './safe-storage';
export { openExternal, openOrTell, openPath, showItemInFolder } from './system';
