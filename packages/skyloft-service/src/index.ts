export { getSkyloftServiceConfig, type SkyloftServiceConfig } from './config';
export { assertResponseOk, SkyloftServiceError, throwIfNetworkTrafficDisabled } from './errors';
export { signedRequestHeader, type UserInfo } from './sign-in';
