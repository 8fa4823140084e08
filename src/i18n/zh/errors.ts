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
}
