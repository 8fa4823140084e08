/*
 * Chinese titles and messages for what can fail while a device is found, connected and added to a
 * garden. The outer names are error codes, so a text's path is built from a code, as in
 * "deviceErrors.device_not_found.title". `hasText` tells whether such a path has a text, but it
 * has to be asked for the title or the message, since the code alone leads to a table and gives
 * false. `fallback` names no particular cause and only advises to check power and distance.
 */
import type { Catalog } from '../message-key'

/**
 * Each entry needs both a title and a message. Some codes share a title and differ in the advice:
 * after `ble_permission_denied` the user allows Bluetooth and scans again, after
 * `ble_permission_blocked` the permission has to be turned back on in the system settings. The two
 * codes ending in `owned_by_another_workspace` read the same, because the remedy is the same:
 * remove the device from the other garden first. `device_product_mismatch` and
 * `device_tag_mismatch` stay apart, as one concerns the product data and the other the device's
 * identity. Renaming a code here breaks the lookups built from it.
 */
export const deviceErrors: Catalog['deviceErrors'] = {
  bad_request: {
    title: '设备绑定信息无效',
    message: '绑定信息无效，请退出添加流程后重新扫描设备。',
  },
  fallback: {
    title: '设备连接失败',
    message: '请确认设备已通电并在附近，然后重试。',
  },
  ble_permission_denied: {
    title: '需要蓝牙权限',
    message: '请在系统设置中允许本应用使用蓝牙，然后重新扫描。',
  },
  ble_permission_blocked: {
    title: '需要蓝牙权限',
    message: '蓝牙权限已关闭，请在系统设置中重新开启。',
  },
  ble_powered_off: {
    title: '蓝牙已关闭',
    message: '请打开蓝牙，然后重新扫描附近的设备。',
  },
  ble_location_services_disabled: {
    title: '位置信息已关闭',
    message: '请在手机设置中打开位置信息，然后重新扫描。此版本的 Android 需要它才能找到蓝牙设备。',
  },
  ble_state_initializing: {
    title: '蓝牙正在启动',
    message: '系统蓝牙还在启动，请稍后再试。',
  },
  ble_operation_timeout: {
    title: '连接超时',
    message: '请靠近设备，并确认设备仍可被发现。',
  },
  ble_missing_service: {
    title: '不支持此设备',
    message: '设备的蓝牙服务与本应用支持的协议不符，请检查型号或固件。',
  },
  ble_missing_characteristic: {
    title: '不支持此设备',
    message: '设备的蓝牙特征与本应用支持的协议不符，请检查型号或固件。',
  },
  ble_protocol_version_mismatch: {
    title: '灯带固件不兼容',
    message: '设备固件与本应用不兼容，请升级固件后重新连接。',
  },
  ble_firmware_version_invalid: {
    title: '灯带固件版本读取失败',
    message: '未能读取设备版本。请重新连接；如果仍有问题，请检查固件。',
  },
  orvoble_session_not_initialized: {
    title: '灯带初始化失败',
    message: '未能读取灯带支持的功能，请检查固件版本后重新连接。',
  },
  ble_hardware_mac_missing: {
    title: '无法读取设备 MAC 地址',
    message: '广播中没有有效的硬件 MAC 地址，请让设备重新进入配对模式后再扫描。',
  },
  tidro_advertisement_invalid: {
    title: '无法识别控制器',
    message: '无法从广播中识别控制器型号，请让设备重新进入配对模式。',
  },
  tidro_pin_required: {
    title: '需要设备 PIN 码',
    message: '请输入设备当前的 4 位 PIN 码，然后重新连接。',
  },
  tidro_pin_challenge_cancelled: {
    title: '已取消 PIN 码验证',
    message: '请输入设备 PIN 码，然后重新连接。',
  },
  invalid_legacy_pin: {
    title: 'PIN 码格式不正确',
    message: '设备 PIN 码必须是 4 位数字。',
  },
  device_already_added: {
    title: '设备已添加',
    message: '此设备已在当前庭院中。',
  },
  ble_locator_owned_by_another_workspace: {
    title: '设备属于其他庭院',
    message: '此设备已在当前账号的另一个庭院中，请先在那里移除。',
  },
  stable_device_owned_by_another_workspace: {
    title: '设备属于其他庭院',
    message: '此设备已在当前账号的另一个庭院中，请先在那里移除。',
  },
  cloud_binding_owner_required: {
    title: '需要庭院所有者操作',
    message: '灯带需要先绑定到云端，请切换到庭院所有者的账号后重试。',
  },
  cloud_onboarding_unavailable: {
    title: '云端服务暂不可用',
    message: '暂时无法添加设备，请稍后再试。',
  },
  invalid_mac_address: {
    title: '设备 MAC 地址无效',
    message: '请重新扫描设备，并使用广播中的硬件 MAC 地址。',
  },
  invalid_serial_number: {
    title: '设备 SN 无效',
    message: '请核对设备标签或包装上的 SN，然后重试。',
  },
  device_not_found: {
    title: '云端找不到此设备',
    message: '请核对设备的 SN 或 MAC 地址，并确认设备已在云端注册。',
  },
  device_identity_ambiguous: {
    title: '云端设备标识重复',
    message: '此标识对应多台设备，已停止添加。请联系客服处理。',
  },
  device_product_mismatch: {
    title: '设备型号信息已变化',
    message: '云端的产品信息与这条灯带不再一致，请重新扫描并查询。',
  },
  device_tag_mismatch: {
    title: '设备 MAC 地址已变化',
    message: '云端的设备标识与扫描结果不再一致，请重新查询。',
  },
  device_already_bound: {
    title: '设备已被绑定',
    message: '此设备已在某个庭院中。如果是你的庭院，可在首页找到它。',
  },
  unauthenticated: {
    title: '登录已过期',
    message: '请重新登录后再添加设备。',
  },
  forbidden: {
    title: '没有权限',
    message: '当前账号或区域不能绑定此设备。',
  },
  runtime_unavailable: {
    title: '设备云服务不可用',
    message: '无法连接，请检查网络后重试。',
  },
  internal_error: {
    title: '添加到云端失败',
    message: '服务器未能添加设备，请稍后再试。',
  },
}
