export { __, Translator, translator } from './translator';
