export { OpenContextRuntime } from './open-context-runtime';
export type { EvaluationOptions, InterpreterEnvironment, Runtime, RuntimeResult } from './runtime';
export { type EvaluationFunction, ShellEvaluator } from './shell-evaluator';
