export { setupLoggingAndTelemetry } from './logging-and-telemetry';
