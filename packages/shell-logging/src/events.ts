type Attributes = Record<string, unknown>;

/** One call of a method of the shell's objects. */
export interface ApiCallEvent {
	method: string;
	/** The class that declares the method. */
	class: string;
	deprecated: boolean;
	isAsync: boolean;
	/** How many other calls run meanwhile; 0 for what a script calls itself. */
	callDepth: number;
}

/** The same with what the method was given. No password is among it. */
export interface ApiCallWithArgumentsEvent {
	method: string;
	class: string;
	arguments: Attributes;
	db?: string;
	coll?: string;
	uri?: string;
}

/** What a shell tells on its bus, with the arguments of each event. */
export interface ShellEvents {
	'veltosh:setCtx': [{ method: string; arguments: Attributes }];
	/** The facts of a connection that became the current one; its `uri` holds no secrets. */
	'veltosh:connect': [Attributes];
	'veltosh:error': [error: unknown, context: string];
	/** Something that a method takes as done although it failed. */
	'veltosh:warn': [{ method: string; class: string; message: string }];
	'veltosh:api-call': [ApiCallEvent];
	'veltosh:api-call-with-arguments': [ApiCallWithArgumentsEvent];
	'veltosh:api-load-file': [{ nested: boolean; filename: string }];
	'veltosh:use': [{ db: string }];
	'veltosh:getDB': [{ db: string }];
	'veltosh:show': [{ method: string }];
	'veltosh:write-custom-log': [{ method: string; message: unknown; attr?: unknown; level?: number }];
	'veltosh:evaluate-input': [{ input: string }];
	'veltosh:evaluate-started': [];
	'veltosh:evaluate-finished': [];
	'veltosh-sp:reset-connection-options': [];
}

/** Carries the events of one shell from wherever they arise. Any event emitter will do. */
export interface MessageBus {
	emit<Name extends keyof ShellEvents>(name: Name, ...args: ShellEvents[Name]): unknown;
}
