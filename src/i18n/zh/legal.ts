/*
 * Supplies the Chinese texts for opening the privacy policy and user agreement.
 */
import type { Catalog } from '../message-key'

export const legal: Catalog['legal'] = {
  privacyPolicyTitle: '隐私政策',
  userAgreementTitle: '用户协议',
  loading: '正在加载文档…',
  openFailedTitle: '文档打开失败',
  openFailedBody: '打开文档时出了点问题，请重试。',
  noDocuments: '此版本不含法律文档',
}
