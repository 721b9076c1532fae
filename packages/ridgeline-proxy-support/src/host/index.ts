export { type Certificates, mergeCA, resetSystemCACache, type SystemCA, systemCA } from './system-ca';
