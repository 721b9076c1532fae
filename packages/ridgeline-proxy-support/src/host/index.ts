export { type AgentFetch, createFetch } from './fetch';
export { hookLogger } from './hook-logger';
export { createAgent, getProxyOptions, ProxyAgent } from './proxy-agent';
export { type RuntimeProxyConfig, translateToRuntimeProxyConfig } from './runtime-proxy-config';
export { createSocks5Tunnel, type Tunnel } from './socks5-tunnel';
export {
	type Certificates,
	mergeCA,
	resetSystemCACache,
	type SystemCA,
	serveSystemCertificates,
	systemCA,
	useSystemCertificatesOf,
} from './system-ca';
