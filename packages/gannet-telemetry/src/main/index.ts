export { setupTelemetry } from './telemetry';
