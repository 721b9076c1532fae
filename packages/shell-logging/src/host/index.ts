export type { AnalyticsMessage, VeltoshAnalytics } from './analytics';
export { type LoggingAndTelemetry, setupLoggingAndTelemetry } from './logging-and-telemetry';
