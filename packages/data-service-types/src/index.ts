export type * from './data-service';
export { type FakeDatabases, plainInstance } from './fake-answers';
export { FakeDataService } from './fake-data-service';
export { addOperations, isWriting, operationTraits } from './operation-traits';
export type * from './operations';
export type * from './records';
