export type { ShellOutputEntry } from './output/output-entry';
export { consoleColors, Shell, type ShellHandle, type ShellProps } from './shell';
