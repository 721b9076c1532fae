export type { ShellOutputEntry } from './output/output-entry';
export { consoleColors, type Question, Shell, type ShellHandle, type ShellProps } from './shell';
