import { makerPage } from '@gannet/gannet-build-settings';
import { commandLineTexts } from './command-line';
import { bsonHelp } from './help/bson';
import { collectionHelp } from './help/collection';
import { connectionHelp } from './help/connection';
import { cursorHelp } from './help/cursors';
import { databaseHelp } from './help/database';
import { deploymentHelp } from './help/deployment';
import { globalsHelp } from './help/globals';
import { resultHelp } from './help/results';

/** Texts and groups of texts, each found by the names on the way to it. */
export interface Catalogue {
	readonly [name: string]: string | Catalogue;
}

export const englishTexts: Catalogue = {
	'cli-repl': {
		args: commandLineTexts,
		'arg-parser': { 'unknown-option': 'Error parsing command line: unrecognized option:' },
		'cli-repl': {
			connecting: 'Connecting to:',
			telemetry: `To help improve our products, anonymous usage data is collected and sent to the makers of VeltoDB. What is done with it stands in the privacy policy (${makerPage('/legal/privacy/')}).`,
			disableTelemetry: 'You can opt-out by running the ',
			command: 'command.',
			enabledTelemetry: 'Telemetry is now enabled.',
			disabledTelemetry: 'Telemetry is now disabled.',
			wiki: { info: 'For veltosh info see:', link: makerPage('/docs/shell/') },
			additionalErrorInfo: 'Additional information',
			additionalErrorResult: 'Result',
			additionalErrorViolations: 'Violations',
			additionalErrorWriteErrors: 'Write Errors',
			errorCausedBy: 'Caused by',
		},
		'uri-generator': {
			'no-host-port': 'If a full URI is provided, you cannot also specify --host or --port',
			'invalid-host': 'The --host argument contains an invalid character',
			'host-list-port-mismatch': 'The host list contains different ports than provided by --port',
			'diverging-service-name':
				'Either the --gssapiServiceName parameter or the SERVICE_NAME authentication mechanism property in the connection string can be used but not both.',
			'gssapi-service-name-unsupported':
				'The gssapiServiceName query parameter is not supported anymore. Please use the --gssapiServiceName argument or the SERVICE_NAME authentication mechanism property (e.g. ?authMechanismProperties=SERVICE_NAME:<value>).',
		},
	},
	'shell-api': {
		classes: {
			...globalsHelp,
			...connectionHelp,
			...databaseHelp,
			...collectionHelp,
			...cursorHelp,
			...deploymentHelp,
			...resultHelp,
			...bsonHelp,
		},
	},
};
