export { COLLATION_OPTIONS } from './collation-options';
export { bsonValuesEqual, matchesDistinctValue, valueInQueryRange } from './compare';
export {
	DEFAULT_COLLATION,
	DEFAULT_FILTER,
	DEFAULT_LIMIT,
	DEFAULT_MAX_TIME_MS,
	DEFAULT_PROJECT,
	DEFAULT_SKIP,
	DEFAULT_SORT,
	parseCollation,
	parseFilter,
	parseProject,
	parseQuery as default,
	parseSort,
	QUERY_PROPERTIES,
} from './parse';
export { withPlainNumbers } from './plain-numbers';
export { stringify, toJSString } from './print';
export {
	isCollationValid,
	isFilterValid,
	isLimitValid,
	isMaxTimeMSValid,
	isNumberValid,
	isProjectValid,
	isSkipValid,
	isSortValid,
	validate,
} from './validate';
