/*
 * Turns source text into lines of tokens that carry class names, ready to be coloured by CSS. The
 * text goes through highlight.js, whose nested scope tree is flattened into a list of tokens, and
 * that list is cut at line breaks. For Language.None the text skips the highlighter and is cut as
 * one plain token. The configured highlighter is kept in a module variable and shared by later
 * calls.
 */
import type { HLJSApi, LanguageFn } from 'highlight.js';
import hljs from 'highlight.js/lib/core';
import bash from 'highlight.js/lib/languages/bash';
import c from 'highlight.js/lib/languages/c';
import cpp from 'highlight.js/lib/languages/cpp';
import csharp from 'highlight.js/lib/languages/csharp';
import dart from 'highlight.js/lib/languages/dart';
import diff from 'highlight.js/lib/languages/diff';
import go from 'highlight.js/lib/languages/go';
import graphql from 'highlight.js/lib/languages/graphql';
import http from 'highlight.js/lib/languages/http';
import ini from 'highlight.js/lib/languages/ini';
import java from 'highlight.js/lib/languages/java';
import javascript from 'highlight.js/lib/languages/javascript';
import json from 'highlight.js/lib/languages/json';
import kotlin from 'highlight.js/lib/languages/kotlin';
import objectivec from 'highlight.js/lib/languages/objectivec';
import perl from 'highlight.js/lib/languages/perl';
import php from 'highlight.js/lib/languages/php';
import properties from 'highlight.js/lib/languages/properties';
import python from 'highlight.js/lib/languages/python';
import ruby from 'highlight.js/lib/languages/ruby';
import rust from 'highlight.js/lib/languages/rust';
import scala from 'highlight.js/lib/languages/scala';
import shell from 'highlight.js/lib/languages/shell';
import sql from 'highlight.js/lib/languages/sql';
import swift from 'highlight.js/lib/languages/swift';
import typescript from 'highlight.js/lib/languages/typescript';
import xml from 'highlight.js/lib/languages/xml';
import yaml from 'highlight.js/lib/languages/yaml';
import { Language } from './language';

/** The other names of `Language` are aliases that the grammars know. */
const grammars: Partial<Record<Language, LanguageFn>> = {
	bash,
	c,
	cpp,
	csharp,
	dart,
	diff,
	go,
	graphql,
	http,
	ini,
	java,
	javascript,
	json,
	kotlin,
	objectivec,
	perl,
	php,
	properties,
	python,
	ruby,
	rust,
	scala,
	shell,
	sql,
	swift,
	typescript,
	xml,
	yaml,
};

/** A piece of text within one line; its classes name what it is in the language, the innermost first. */
export interface Token {
	text: string;
	className?: string;
}

interface ScopeNode {
	/** Dotted for several classes. */
	scope?: string;
	children: (ScopeNode | string)[];
}

/**
 * The selectors in syntax-styles.ts spell out the same prefix, so both have to change together.
 */
const classPrefix = 'pal-highlight-';

let instance: HLJSApi | undefined;

/** Grammars are only set up once there is code to show. */
function highlighter(): HLJSApi {
	if (!instance) {
		// An instance of its own keeps these grammars apart from the shared hljs object.
		instance = hljs.newInstance();
		for (const [name, grammar] of Object.entries(grammars)) instance.registerLanguage(name, grammar);
	}
	return instance;
}

/** The text as lines of tokens, without the empty lines around it. */
export function tokenizeLines(text: string, language: Language): Token[][] {
	const lines = splitTokensIntoLines(language === Language.None ? [{ text }] : highlight(text, language));
	// An empty line is an empty array, so a line of mere spaces counts as filled and stays.
	const isFilled = (line: Token[]) => line.length > 0;
	const first = lines.findIndex(isFilled);
	// With the lines [], [], [a], [] the first and the last filled index are both 2, and slice(2,
	// 3) leaves [a]. If no line is filled, findIndex gives -1 and the result is empty.
	return first === -1 ? [] : lines.slice(first, lines.findLastIndex(isFilled) + 1);
}

function highlight(text: string, language: Language): Token[] {
	// Tabs become two spaces on this path only. With ignoreIllegals the highlighter carries on
	// where the text breaks the grammar, but a language that is neither a registered name nor an
	// alias makes it throw.
	const result = highlighter().highlight(text.replaceAll('\t', '  '), { language, ignoreIllegals: true });
	// The tree is read from an internal field of highlight.js, whose type doesn't tell of
	// rootNode; hence the cast. An upgrade of the library can change this without a type error.
	const { rootNode } = result._emitter as unknown as { rootNode: ScopeNode };
	return flattenTokenTree(rootNode.children, []);
}

function flattenTokenTree(nodes: ScopeNode['children'], enclosing: string[]): Token[] {
	return nodes.flatMap(node => {
		if (typeof node !== 'string') {
			// A language within another one is marked as a whole; its own scopes do the colouring.
			const isScope = node.scope && !node.scope.startsWith('language:');
			return flattenTokenTree(node.children, isScope ? [node.scope as string, ...enclosing] : enclosing);
		}
		if (enclosing.length === 0) return [{ text: node }];
		// These two words add themselves as a class, but only inside a scope: the keyword "class"
		// gets "pal-highlight-keyword pal-highlight-class".
		const own = node === 'function' || node === 'class' ? [node] : [];
		return [{ text: node, className: tokenClassName(...enclosing, ...own) }];
	});
}

/**
 * A dotted scope gives one class for each part: "title.class" becomes "pal-highlight-title
 * pal-highlight-class".
 */
const tokenClassName = (...scopes: string[]): string =>
	scopes
		.flatMap(scope => scope.split('.'))
		.map(name => classPrefix + name)
		.join(' ');

function splitTokensIntoLines(tokens: Token[]): Token[][] {
	const lines: Token[][] = [[]];
	for (const { text, className } of tokens) {
		for (const [index, piece] of text.split('\n').entries()) {
			// Each break opens a new line and empty pieces are dropped, so "a\n\nb" becomes [a],
			// [], [b].
			if (index > 0) lines.push([]);
			if (piece) lines[lines.length - 1].push({ text: piece, className });
		}
	}
	return lines;
}
