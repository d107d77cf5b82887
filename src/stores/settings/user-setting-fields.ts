import { type IObservableValue, action, observable } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { log } from 'src/core/decorators'
import { USER_SETTING_NAMES, type UserSetting, type UserSettingValues } from './user-settings'

export type UserSettingFields = {
  readonly [K in UserSetting as `o${K}`]: UserSettingValues[K]
} & {
  readonly [K in UserSetting as `set${K}`]: (value: UserSettingValues[K]) => void
}

type Assign = (this: UserSettingsFieldsStore, value: never) => void

/** Credentials stay out of every log, whatever their members are called. */
const UNLOGGED: readonly UserSetting[] = ['TurnCredentials']

const SETTERS = USER_SETTING_NAMES.map(name => {
  const key = `set${name}`
  function assign(this: UserSettingsFieldsStore, value: never) {
    this.assign(name, value)
  }
  const trace = log(key, UNLOGGED.includes(name) ? undefined : ['value'])
  return {
    key,
    assign: trace(assign as Assign, { kind: 'method', name: key } as unknown as ClassMethodDecoratorContext),
  }
})

export interface UserSettingsFieldsStore extends UserSettingFields {}

/** Gives a store an observable `oName` and a bound action `setName` for each row of the settings table. */
export abstract class UserSettingsFieldsStore extends BaseStore {
  static {
    for (const name of USER_SETTING_NAMES) {
      Object.defineProperty(this.prototype, `o${name}`, {
        get(this: UserSettingsFieldsStore) {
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
    for (const { key, assign } of SETTERS) {
      Object.defineProperty(this, key, { value: action(key, assign.bind(this)) })
    }
  }

  /** What every setter does; the place for a setting that changes another one with it. */
  protected assign<K extends UserSetting>(name: K, value: UserSettingValues[K]) {
    this.values[name].set(value)
  }
}
