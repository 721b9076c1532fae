export type * from './data-service';
export { type FakeCollection, type FakeDatabases, plainInstance } from './fake-answers';
export { FakeDataService, type HeldCall } from './fake-data-service';
export { addOperations, operationAnswers } from './operation-answers';
export type * from './operations';
export type * from './records';
