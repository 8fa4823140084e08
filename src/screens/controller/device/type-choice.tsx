/*
 * Lets someone choose an endpoint type, from a few chips or from a sheet that lists all types
 * present with their counts. The choice itself lives with the caller, which gets it through
 * `onChange` and hands it back as `type`; only whether the sheet is open is kept here.
 */
import { useState } from 'react'
import { useTx } from '../../../i18n'
import { endpointTypeLabel } from '../../../state/lamps'
import { BottomSheet, Chip, ChipRow, ChoiceRow, GroupIcon, type Icon, LightingDeviceIcon } from '../../../ui'
import { PREVIEW_PAGE_PADDING } from '../kit'
import { type ControllerInventory, countOfType, type EndpointType, typeChips } from './inventory'

type TypeChoiceProps = {
  inventory: ControllerInventory
  type: EndpointType
  onChange: (type: EndpointType) => void
}

/** The first types beside each other, all of them in a sheet. */
export function TypeChoice({ inventory, type, onChange }: TypeChoiceProps) {
  const { lamps, groups, types } = inventory
  const t = useTx()
  const [isOpen, setIsOpen] = useState(false)
  const allTypes = t('mcl.allTypesWithCount', { count: types.length })

  // Chips and sheet both end here. For a chip the sheet is already closed, so closing it changes
  // nothing.
  function choose(next: EndpointType) {
    setIsOpen(false)
    onChange(next)
  }
  // Grouped lamps count as devices too: three 'tw' lamps, two of them in a group, give one group
  // and three devices. For 'other' only devices are counted, as the list shows no groups of that
  // type.
  const countLine = (each: EndpointType) => {
    const devices = countOfType(lamps, each)
    return each === 'other'
      ? t('mcl.devicesSectionCount', { count: devices })
      : t('mcl.typeInventory', {
          groups: t('mcl.groupsCounted', { count: countOfType(groups, each) }),
          devices: t('mcl.devicesCounted', { count: devices }),
        })
  }

  // A type's chip counts its lamps, but the last chip counts types: three 'tw' and one 'other'
  // give 3, 1 and then 2. The numbers come from the whole inventory, so search and scope don't
  // change them.
  return (
    <>
      <ChipRow
        options={typeChips(types, type).map((each) => ({
          value: each,
          label: `${endpointTypeLabel(each)} ${countOfType(lamps, each)}`,
        }))}
        value={type}
        onChange={choose}
        margin={PREVIEW_PAGE_PADDING}
      >
        <Chip
          label={`${t('mcl.allTypes')} ${types.length}`}
          aria-label={allTypes}
          onPress={() => setIsOpen(true)}
        />
      </ChipRow>
      <BottomSheet
        visible={isOpen}
        scrollable
        title={allTypes}
        subtitle={t('mcl.chooseTypeHint')}
        onClose={() => setIsOpen(false)}
      >
        {types.map((each) => (
          <ChoiceRow
            key={each}
            icon={each === 'other' ? GroupIcon : each === 'light-strip' ? StripIcon : LampIcon}
            title={endpointTypeLabel(each)}
            subtitle={countLine(each)}
            isChosen={each === type}
            onPress={() => choose(each)}
          />
        ))}
      </BottomSheet>
    </>
  )
}

/**
 * `ChoiceRow` takes a component as its icon, so the type is fixed here. This one serves both
 * 'rgbtw' and 'tw'.
 */
const LampIcon: Icon = (props) => <LightingDeviceIcon type="rgbtw" {...props} />
const StripIcon: Icon = (props) => <LightingDeviceIcon type="light-strip" {...props} />
