/** Tells who uses the shell, or what somebody does with it. */
export interface AnalyticsMessage {
	userId?: string;
	anonymousId?: string;
	event?: string;
	properties?: Record<string, unknown>;
	traits?: Record<string, unknown>;
	timestamp?: Date;
}

/** Where usage statistics go. */
export interface VeltoshAnalytics {
	identify(message: AnalyticsMessage): void;
	track(message: AnalyticsMessage): void;
	flush(): Promise<void>;
}
