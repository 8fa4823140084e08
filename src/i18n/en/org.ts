/**
 * English form labels for an installer's company profile. Short keys such as `brand` and
 * `contactName` hold the longer descriptions, beside the brief labels `name` and `contact`.
 */
export const org = {
  title: 'Installer profile',
  name: 'Company',
  brand: 'Company or brand name',
  contact: 'Contact',
  contactName: 'Name of the contact person',
  email: 'Service email',
  phone: 'Service phone',
  regions: 'Service area',
  regionsPlaceholder: 'Cities or regions you serve',
  save: 'Save profile',
  saved: 'Installer profile saved',
}
