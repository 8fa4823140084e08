/*
 * Spanish labels for an installer's business profile: company, contact person, the email and phone
 * meant for customers, and the area served.
 */
import type { Catalog } from '../message-key'

export const org: Catalog['org'] = {
  title: 'Perfil de instalador',
  name: 'Empresa',
  brand: 'Nombre de la empresa o marca',
  contact: 'Contacto',
  contactName: 'Nombre de la persona de contacto',
  email: 'Correo para clientes',
  phone: 'Teléfono para clientes',
  regions: 'Zona de servicio',
  regionsPlaceholder: 'Ciudades o regiones donde trabajas',
  save: 'Guardar perfil',
  saved: 'Perfil de instalador guardado',
}
