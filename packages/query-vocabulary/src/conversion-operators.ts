/*
 * Rows for the operators that convert or trim a value, all known since server version 3.7.2 and
 * with no label, description or snippet beside the name.
 */
import { word } from './completion-row';

export const CONVERSION_OPERATORS = [
	word('$convert', 'conv', '3.7.2'),
	// Those that trim are offered wherever accumulators are.
	word('$ltrim', 'accumulator', '3.7.2'),
	word('$rtrim', 'accumulator', '3.7.2'),
	word('$toBool', 'conv', '3.7.2'),
	word('$toDate', 'conv', '3.7.2'),
	word('$toDecimal', 'conv', '3.7.2'),
	word('$toDouble', 'conv', '3.7.2'),
	word('$toInt', 'conv', '3.7.2'),
	word('$toLong', 'conv', '3.7.2'),
	word('$toObjectId', 'conv', '3.7.2'),
	word('$toString', 'conv', '3.7.2'),
	word('$trim', 'accumulator', '3.7.2'),
];
