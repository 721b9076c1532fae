export { getSkyloftServiceConfig } from './config';
export { SkyloftServiceError } from './errors';
export { signedRequestHeader } from './sign-in';
