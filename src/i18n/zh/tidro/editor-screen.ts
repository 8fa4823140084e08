/*
 * Supplies the Chinese texts for editing one program draft: reading, automatic local saving,
 * read-only viewing, and what an incomplete draft still needs before syncing.
 */
import type { Catalog } from '../../message-key'

export const editorScreen: Catalog['tidro']['editorScreen'] = {
  readFailed: '程序草稿读取失败：{{error}}',
  saveFailedNotify: '草稿保存失败：{{error}}',
  title: '程序 {{tag}}',
  subtitleEdit: '更改会自动保存为本地草稿',
  subtitleReadOnly: '仅可查看',
  loading: '正在读取程序草稿',
  missing: '未找到程序',
  draftIncompleteTitle: '草稿不完整',
  draftIncompleteBody: '添加开始时间和分区后即可同步。',
  saveFailedTitle: '草稿保存失败',
  saving: '正在保存草稿…',
  autoSaved: '更改会自动保存到本机',
}
