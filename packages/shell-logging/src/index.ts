export type { ApiCallEvent, ApiCallWithArgumentsEvent, MessageBus, ShellEvents } from './events';
