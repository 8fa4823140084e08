/*
 * Draws the tools for one strip and keeps no state of its own: the caller passes in what was read
 * and whether something is running, and the buttons only call back. The notice for an unresolved
 * command and the label of the trigger are separate exports, so that a screen can use them without
 * the full set of tools.
 */
import type { StripRecipeReadState } from '../../../cloud'
import { useTx } from '../../../i18n'
import { Notice, PrimaryButton, SpokenText } from '../../../ui'
import type { StripEffectContext } from './contract'

type StripDeviceToolsProps = {
  cloud: StripEffectContext
  /** The list of effects couldn't be read. */
  hasFailed: boolean
  isBusy: boolean
  /** As the strip told it last. */
  recipe: StripRecipeReadState | null
  onReload: () => void
  onQueryCommand: () => void
  onReadRecipe: () => void
  onSaveCopy: (recipe: StripRecipeReadState) => void
  onClose: () => void
}

/** What can be asked of a strip itself. */
export function StripDeviceTools({ cloud, hasFailed, isBusy, recipe, ...actions }: StripDeviceToolsProps) {
  const t = useTx()
  // Without a cloud state, or without recipe control in it, the recipe counts as unreadable and
  // its button stays locked.
  const canRead = cloud.state?.recipeControl?.canReadRecipe ?? false
  // False without a recipe too, so the button that saves a copy is absent until an editable one
  // was read.
  const isEditable = recipe?.status === 'editable'
  const readingKeys = {
    editable: 'stripCloud.recipeRead',
    'read-only': 'stripCloud.readOnly',
    unavailable: 'stripCloud.noRecipe',
  } as const
  // A caller that passes its own lock replaces the default, so it has to include isBusy itself, as
  // the two calls below do.
  const button = (label: string, onPress: () => void, isLocked = isBusy) => (
    <PrimaryButton kind="secondary" label={label} disabled={isLocked} onPress={onPress} />
  )

  return (
    <>
      {hasFailed && <Notice title={t('stripCloud.loadFailed')} />}
      {button(t('stripCloud.reload'), actions.onReload)}
      {cloud.commandBlocked && <UnresolvedCommand disabled={isBusy} onQuery={actions.onQueryCommand} />}
      {button(t('stripCloud.refreshRecipe'), actions.onReadRecipe, isBusy || !canRead)}
      {recipe && <SpokenText>{t(readingKeys[recipe.status])}</SpokenText>}
      {isEditable &&
        button(t('stripCloud.saveSnapshot'), () => actions.onSaveCopy(recipe), isBusy || !cloud.canEdit)}
      <PrimaryButton label={t('common.done')} onPress={actions.onClose} />
    </>
  )
}

/** The last command may still be carried out: nobody heard how it ended. */
export function UnresolvedCommand({ disabled, onQuery }: { disabled: boolean; onQuery: () => void }) {
  const t = useTx()
  return (
    <>
      <Notice tone="info" title={t('stripCloud.commandUnresolved')} />
      <PrimaryButton
        kind="secondary"
        label={t('stripCloud.queryCommand')}
        disabled={disabled}
        onPress={onQuery}
      />
    </>
  )
}

/** What the trigger of a strip's tools says. */
export function toolsLabelKey({ commandBlocked, error }: StripEffectContext, hasFailed: boolean) {
  // A blocked command comes before a failure: with both at once the label is the one for pending.
  if (commandBlocked) return 'stripCloud.pendingTools'
  return hasFailed || error ? 'stripCloud.failedTools' : 'stripCloud.tools'
}
