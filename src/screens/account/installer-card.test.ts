/*
 * Checks the installer card's helpers as plain functions: tidying typed text and turning it into
 * the cloud's input, the way back into the form, and completeness.
 */
import { expect, test } from 'vitest'
import type { InstallerOrganization } from '../../cloud'
import {
  installerCardOf,
  isInstallerCardComplete,
  organizationInput,
  tidyInstallerCard,
} from './installer-card'

/**
 * Just complete: an @ is enough for the email, and the empty phone and regions aren't required.
 */
const card = { name: 'Hill', contact: 'Marek', email: 'a@b', phone: '', regions: '', logoUrl: null }

test('what was typed is tidied before it is saved', () => {
  // The regions mix all three separators. Splitting gives 上海, Suzhou, two empty pieces and Wuxi,
  // and the empty ones are dropped. The phone of spaces becomes null.
  const typed = {
    name: ' Hill Gardens ',
    contact: ' Marek',
    email: ' INFO@Hill.example ',
    phone: '  ',
    regions: '上海、 Suzhou,,，Wuxi ',
    logoUrl: 'logo.png',
  }
  expect(organizationInput(tidyInstallerCard(typed))).toEqual({
    name: 'Hill Gardens',
    contactName: 'Marek',
    serviceEmail: 'info@hill.example',
    servicePhone: null,
    serviceRegions: ['上海', 'Suzhou', 'Wuxi'],
    logoUrl: 'logo.png',
  })
})

test('regions survive being shown and saved again', () => {
  // The cast allows a partial organization, since only phone and regions matter here.
  const organization = { serviceRegions: ['上海', 'Suzhou'], servicePhone: null } as InstallerOrganization
  const shown = installerCardOf(organization)
  expect(shown.phone).toBe('')
  expect(organizationInput({ ...card, regions: shown.regions }).serviceRegions).toEqual(['上海', 'Suzhou'])
})

test('name, contact and an address are needed', () => {
  expect(isInstallerCardComplete(card)).toBe(true)
  for (const missing of [{ name: ' ' }, { contact: '' }, { email: 'info' }]) {
    expect(isInstallerCardComplete({ ...card, ...missing })).toBe(false)
  }
})
