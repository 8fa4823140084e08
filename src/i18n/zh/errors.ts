/*
 * Supplies the Chinese texts for errors: labels for technical details such as codes and request
 * IDs, and messages for failed loading, broken screens, a second open tab and damaged local data.
 */
import type { Catalog } from '../message-key'

export const errors: Catalog['errors'] = {
  generic: '出了点问题',
  labels: {
    errorCode: '错误码',
    serverCode: '服务器错误码',
    httpStatus: 'HTTP 状态',
    details: '详情',
    hint: '提示',
    requestId: '请求 ID',
  },
  loadData: '数据加载失败',
  screenNotLoaded: '页面打开失败',
  screenNotLoadedBody: '请检查网络后再试。',
  screenBroken: '页面出错了',
  screenBrokenBody: '请再试一次。如果仍然出错，请重新启动应用。',
  openElsewhere: '已在另一个标签页中打开',
  openElsewhereBody: '关闭那个标签页后，即可在这里继续。',
  phoneDataDamaged: '本机上的部分数据已损坏，仅保存在本机的内容可能缺失。',
}
