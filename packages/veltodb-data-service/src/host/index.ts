export type { HostDataService } from './operation';
export { type DataServices, serveDataServices } from './serve';
export { createTestWindow } from './test-window';
