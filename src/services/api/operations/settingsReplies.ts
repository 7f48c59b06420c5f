/** Checks the replies about models and the user's settings. */
import type { CompactionConfig, HomepageCard, ModelsReply, UserConfig } from '../records/settings'
import { each, figure, filled, flag, list, needed, number, orElse, shaped, text, type Reader } from '../shape'

const modelFields = shaped(
  {
    ...each(text, 'id name'),
    ...each(number, 'context_window max_output_tokens'),
    input_modalities: list(text),
    thinking: shaped({ levels: orElse([], list(text)), default: text }),
    display_pricing: shaped({ cache_write_ttl: figure }),
    display_price_to_compute: figure,
  },
  'id',
)

/**
 * Wraps `modelFields` to give a model without a name its id: `{ id: 'm1' }` gets the name "m1". A
 * falsy result is passed on before any member is touched.
 */
const model: Reader = value => {
  const entry = modelFields(value)
  return entry && { ...entry, name: entry.name ?? entry.id }
}

/**
 * Used both as a member of the user's settings and as a whole reply in `readCompaction`, so a
 * change here affects both.
 */
const compaction = filled(
  shaped<CompactionConfig>({ uses_default: flag, ...each(number, 'default_threshold_percent threshold_percent') }),
)

const card = shaped(
  { ...each(text, 'id type market prompt'), ...each(orElse('', text), 'title description') },
  'prompt',
)

/**
 * Built while the module loads, so `model` must be declared above it, as `compaction` and `card`
 * must be above their users.
 */
export const readModels = needed(shaped<ModelsReply>({ models: list(model), default_model_id: text }, 'models'))

export const readUserConfig = needed(
  shaped<Partial<UserConfig>>({ ...each(text, 'model_id thinking_level default_model_id'), compaction }),
)

export const readCompaction = needed(compaction)

export const readHomepageCards = needed(shaped<{ cards: HomepageCard[] }>({ cards: list(card) }, 'cards'))
