import { type IObservableValue, action, observable } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { logAs } from 'src/core/base/decorators'
import { USER_SETTING_NAMES, type UserSetting, type UserSettingValues } from './user-settings'

type UserSettingFields = {
  readonly [K in UserSetting as `o${K}`]: UserSettingValues[K]
} & {
  readonly [K in UserSetting as `set${K}`]: (value: UserSettingValues[K]) => void
}

/** Credentials stay out of every log, whatever their members are called. */
const UNLOGGED: readonly UserSetting[] = ['TurnCredentials']

/** One action for each setting, shared by all stores and bound by each. */
const SETTERS = USER_SETTING_NAMES.map(name => {
  const key = `set${name}`
  const trace = logAs(key, ...(UNLOGGED.includes(name) ? [] : ['value']))
  function set(this: FieldsStore, value: never) {
    this.assign(name, value)
  }
  return { key, set: action(key, trace(set, { kind: 'method' } as ClassMethodDecoratorContext)) }
})

/** Gives a store an observable `oName` and a bound action `setName` for each row of the settings table. */
abstract class FieldsStore extends BaseStore {
  static {
    for (const name of USER_SETTING_NAMES) {
      Object.defineProperty(this.prototype, `o${name}`, {
        get(this: FieldsStore) {
          return this.values[name].get()
        },
      })
    }
  }

  private readonly values: { [K in UserSetting]: IObservableValue<UserSettingValues[K]> }

  constructor(debugName: string, initial: UserSettingValues) {
    super(debugName)
    // Values are plain data and replaced as a whole: only the reference is observed.
    const boxes = USER_SETTING_NAMES.map(name => [name, observable.box(initial[name], { deep: false })])
    this.values = Object.fromEntries(boxes)
    Object.assign(this, Object.fromEntries(SETTERS.map(({ key, set }) => [key, set.bind(this)])))
  }

  /** What every setter does; the place for a setting that changes another one with it. */
  protected assign<K extends UserSetting>(name: K, value: UserSettingValues[K]) {
    this.values[name].set(value)
  }
}

export type UserSettingsFieldsStore = FieldsStore & UserSettingFields

/** The members that come from the table are declared here, as no class can. */
export const UserSettingsFieldsStore = FieldsStore as unknown as abstract new (
  ...options: ConstructorParameters<typeof FieldsStore>
) => UserSettingsFieldsStore
