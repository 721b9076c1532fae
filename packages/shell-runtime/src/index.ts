export { OpenContextRuntime } from './open-context-runtime';
export {
	type EvaluationOptions,
	type InterpreterEnvironment,
	interruptions,
	type Runtime,
	type RuntimeResult,
	type ShellListener,
} from './runtime';
export { type EvaluationFunction, ShellEvaluator } from './shell-evaluator';
