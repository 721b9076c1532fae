import { isCancelError } from '@gannet/gannet-utils';
import throttle from 'lodash/throttle';
import { type CSVAnalysis, type FieldAnalysis, isCode, resolveDetectedType } from '../csv-analysis';
import { detectDateOrder, leadsInto1970 } from '../date-text';
import { generalizeFieldPath } from '../field-path';
import { detectFieldType, isNumber } from '../field-types';
import type { AnalysisOptions, CSVFormat, CSVPreview } from '../importer';
import { losesDigits } from '../lost-digits';
import { readCSVRows } from './csv-rows';
import { FileText } from './file-text';

const previewRows = 10;

/** A number whose point may separate thousands. */
const thousands = /^\s*-?[1-9]\d{0,2}\.\d{3}\s*$/;

/** The header and the first rows of a file. */
export async function listCSVFields(path: string, format: CSVFormat): Promise<CSVPreview> {
	const preview: CSVPreview = { headers: [], rows: [] };
	const onHeader = (headers: string[]) => {
		preview.headers = headers;
	};
	for await (const rows of readCSVRows(new FileText(path), format, onHeader)) {
		for (const row of rows) if (!(row instanceof Error)) preview.rows.push(row);
		if (preview.rows.length >= previewRows) break;
	}
	preview.rows.length = Math.min(preview.rows.length, previewRows);
	return preview;
}

/** Reads the whole file to find out of which types the values of each field are. When it is stopped, it tells what it knows. */
export async function analyzeCSVFields(
	path: string,
	format: CSVFormat,
	{ signal, onProgress }: AnalysisOptions,
): Promise<CSVAnalysis> {
	const analysis: CSVAnalysis = { totalRows: 0, aborted: false, fields: new Map() };
	const columns: { path: string; field: FieldAnalysis }[] = [];
	/** Spreadsheets write semicolons where the comma is the decimal sign. */
	const mayHaveThousands = format.delimiter === ';';

	function addColumn(header: string) {
		const path = generalizeFieldPath(header);
		const field: FieldAnalysis = analysis.fields.get(path) ?? {
			types: new Map(),
			columnIndexes: [],
			detected: 'mixed',
			dateOrders: new Set(),
		};
		analysis.fields.set(path, field);
		field.columnIndexes.push(columns.length);
		columns.push({ path, field });
	}

	function addRow(row: readonly string[]) {
		for (let index = 0; index < columns.length; index++) {
			const { path, field } = columns[index] as (typeof columns)[number];
			const value = row[index] ?? '';
			const type = detectFieldType(value, path);
			const dateOrder = type === 'string' && detectDateOrder(value);
			if (dateOrder) field.dateOrders.add(dateOrder);
			if (!field.code && isCode(value, type)) field.code = { firstRowIndex: analysis.totalRows, firstValue: value };
			const isAnyNumber = isNumber(type) || type === 'leadingZeros';
			if (!field.earlyNumber && isAnyNumber && leadsInto1970(value)) field.earlyNumber = value;
			if (mayHaveThousands && field.thousands !== false && isAnyNumber && value.includes('.'))
				field.thousands = thousands.test(value) && (field.thousands ?? value);
			let met = field.types.get(type);
			if (!met) {
				met = { count: 0, firstRowIndex: analysis.totalRows, firstColumnIndex: index, firstValue: value };
				field.types.set(type, met);
			}
			met.count++;
			if (met.shortened === undefined && losesDigits(value, type)) met.shortened = value;
		}
	}

	const text = new FileText(path, signal);
	const report = throttle(onProgress, 1000);
	try {
		for await (const rows of readCSVRows(text, format, headers => headers.forEach(addColumn))) {
			for (const row of rows) {
				if (!(row instanceof Error)) addRow(row);
				analysis.totalRows++;
			}
			report(text.bytesRead);
		}
	} catch (error) {
		if (!isCancelError(error)) throw error;
		analysis.aborted = true;
	} finally {
		report.cancel();
	}
	for (const field of analysis.fields.values()) {
		field.detected = resolveDetectedType(field);
		if (!analysis.aborted) continue;
		// Dates such as 02/01/2027 may follow, unless all dates so far are written in another way.
		if (field.detected !== 'date') field.dateOrders.add('unclear');
		// Codes such as 01067 may follow, or numbers behind dates, so each value has to be looked at.
		if (field.detected !== 'string') field.detected = 'mixed';
	}
	return analysis;
}
