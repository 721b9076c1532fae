/*
 * Builds the help of the shell's globals, its configuration, its log and `DBQuery` as plain data,
 * once, when the module loads. Each group goes through `describeClass`, which wraps it as `{ help:
 * { description, attributes } }` and turns the member names into the keys of `attributes`.
 * `Translator.find` splits its keys at dots, so a member whose name has a dot in it could not be
 * found.
 */
import { describeClass } from './describe-class';

/**
 * Only `ShellApi` names a page, so only its members get links: that of `cls` is the page for
 * `/docs/shell/reference/globals/` with `#cls` after it, and a renamed member changes its link as
 * well. An array stands for a description and an example, as in `sleep`, where `sleep(5000)` is
 * the example. That is why the lines of `show` are joined into one string: of a bare array, the
 * second line would become the example and the other five would be lost.
 */
export const globalsHelp = {
	ShellApi: describeClass(
		'Shell Help',
		{
			log: "'log.info(<msg>)': Write an entry into the log file of the shell\n'log.getPath()': Show where the log file lies",
			use: 'Set current database',
			it: 'result of the last line evaluated; use to further iterate',
			exit: 'Quit the VeltoDB shell with exit/exit()/.exit',
			quit: 'Quit the VeltoDB shell with quit/quit()',
			show: [
				"'show databases'/'show dbs': Print a list of all available databases",
				"'show collections'/'show tables': Print a list of all collections of the current database",
				"'show profile': Print what the profiler has found last",
				"'show users': Print a list of all users of the current database",
				"'show roles': Print a list of all roles of the current database, also those built in",
				"'show log <type>': Print a log of the server from its memory; without a type, 'global'",
				"'show logs': Print all types of logs",
			].join('\n'),
			connect: [
				'Create a new connection and return its database. Usage: connect(URI, username [optional], password [optional])',
				"connect('veltodb://localhost/test')",
			],
			Velto: 'Create a new connection and return the Velto object. Usage: new Velto(URI, options [optional])',
			version: 'Shell version',
			load: ['Run a script of a file in the current shell', "load('myScript.js')"],
			enableTelemetry: 'Enable collection of anonymous usage data to improve the shell',
			disableTelemetry: 'Disable collection of anonymous usage data',
			passwordPrompt: 'Ask the user for a password',
			sleep: ['Wait for the given number of milliseconds', 'sleep(5000)'],
			cls: 'Clear the screen',
			print: ['Print the given values', "print('text', { field: 1 })"],
			printjson: 'Alias for print()',
			isInteractive: 'Whether a user types the lines, and not a script',
			convertShardKeyToHashed: 'Give the hash by which the server would place a value of a hashed shard key',
		},
		'globals',
	),
	ShellConfig: describeClass('Shell configuration methods', {
		get: 'Get a configuration value with config.get(key)',
		set: 'Change a configuration value with config.set(key, value)',
		reset: 'Reset a configuration value to its default value with config.reset(key)',
	}),
	DBQuery: describeClass('Deprecated. Settings of cursors', {
		shellBatchSize: "Deprecated. Please use config.set('displayBatchSize') instead",
	}),
	ShellLog: describeClass('Shell log methods', {
		getPath: ['Show where the log file lies', 'log.getPath()'],
		info: ['Write an entry into the log file', "log.info('finished', { count: 5 })"],
		warn: ['Write a warning into the log file', "log.warn('slow', { seconds: 5 })"],
		error: ['Write an error into the log file', "log.error('failed', { reason })"],
		fatal: ['Write an error that ends the script into the log file', "log.fatal('failed', { reason })"],
		debug: ['Write a detail into the log file, with a level from 1 to 5', "log.debug('here', { step: 5 }, 2)"],
	}),
};
