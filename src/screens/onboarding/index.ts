// What the settings screens of lights and controllers take from here.

export { AreaChoices } from './choices'
export { EspTouchProvisioningSection } from './esp-touch/esp-touch-provisioning-section'
export { DeviceRemovalSection } from './removal/device-removal-section'
export { LightWifiProvisioningSection } from './wifi/light-wifi-provisioning-section'
