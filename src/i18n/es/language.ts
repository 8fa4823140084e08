/*
 * Language names for a picker, each written in its own language.
 */
import type { Catalog } from '../message-key'

/**
 * Keep these untranslated, so that readers can recognise their language even when the current one
 * is foreign to them.
 */
export const language: Catalog['language'] = {
  zhName: '简体中文',
  enName: 'English',
  esName: 'Español',
}
