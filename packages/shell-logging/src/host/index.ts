export {
	type AnalyticsMessage,
	NoopAnalytics,
	SampledAnalytics,
	ThrottledAnalytics,
	ToggleableAnalytics,
	type VeltoshAnalytics,
} from './analytics';
export { type LoggingAndTelemetry, setupLoggingAndTelemetry } from './logging-and-telemetry';
