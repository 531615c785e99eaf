import { computed, onUnmounted, reactive, ref, shallowRef } from 'vue'
import { latest } from '@/base/latest'
import { removeAccount } from '@/features/session/removeAccount'
import { useVerification } from '@/features/session/useVerification'
import { pageOverlays } from '@/kit'
import type { UserInfo } from '@/net/types'
import { getUserInfo } from '@/app/account'
import { settings } from '@/settings'
import type { StoreEdition } from './editions'
import {
  idsOf,
  confirmDeletion,
  photosOf,
  type StorePhoto,
  uploadPicture,
  usePhotoUploads,
  withAvatar,
} from './pictures'
import { masked, sendProfile, shopFields, toast, useAgentLookup } from './profile'
import { usePlacePicker } from './usePlacePicker'

const RELOAD_AFTER_MS = 1000

const agentFields = ({ parent }: Partial<UserInfo>) => ({
  realname: parent?.realname ?? '',
  phone: parent?.phone ?? '',
  company: parent?.company ?? '',
})

/** Loads, edits and saves the shop's profile. Some changes need an SMS code. */
export function useProfile(edition: StoreEdition, isIncomplete: boolean) {
  /** The stored profile. */
  const account = shallowRef<UserInfo>()
  const hasFailed = ref(false)
  const isEditing = ref(false)
  const isSaving = ref(false)
  const form = reactive(shopFields())
  const agent = reactive(agentFields({}))
  const photos = shallowRef<StorePhoto[]>([])
  /** Path of a new avatar that isn't uploaded yet. */
  const avatar = ref('')
  const verification = useVerification()
  const { showToast } = pageOverlays()
  /** True if the hint about the incomplete profile isn't needed any more. */
  let isHintDone = !isIncomplete
  const hasAskedCode = ref(false)
  let reload: ReturnType<typeof setTimeout> | undefined
  onUnmounted(() => clearTimeout(reload))
  const loads = latest()
  /** Aborted when the edit is cancelled or saved. Photos belong to the edit in which they were chosen. */
  let currentEdit = new AbortController()

  function fill(from: UserInfo) {
    Object.assign(form, shopFields(from))
    Object.assign(agent, agentFields(from))
    photos.value = photosOf(from, edition.pictures)
    avatar.value = ''
  }

  async function load() {
    const { isCurrent } = loads.next()
    hasFailed.value = false
    const loaded = await getUserInfo(() => (hasFailed.value = !account.value))
    if (!isCurrent()) return
    account.value = loaded
    // Keep the input if the user has started editing meanwhile.
    if (!isEditing.value) fill(loaded)
    if (!isHintDone) showToast({ title: '请完善资料', durationMs: 4000 })
  }

  /** The number of the default inviter is always shown masked, also while it is edited. */
  const defaultInviter = settings.defaultInviter
  const hiddenInviter = masked(defaultInviter)
  const sentAgentPhone = () =>
    edition.agent.isAssisted && (!agent.phone || agent.phone === hiddenInviter) ? defaultInviter : agent.phone

  function edit() {
    isEditing.value = true
    currentEdit = new AbortController()
    if (edition.agent.isAssisted && agent.phone === defaultInviter) agent.phone = hiddenInviter
  }

  function endEdit() {
    isEditing.value = false
    currentEdit.abort()
    cancelLookup()
    // A profile that was requested before may be older than what was saved.
    loads.cancel()
  }

  function cancel() {
    place.close()
    endEdit()
    isHintDone = true
    if (account.value) fill(account.value)
    void load()
  }

  const { lookUp, cancelLookup } = useAgentLookup((found) => {
    agent.realname = found?.realname ?? ''
    agent.company = found?.company ?? ''
  })
  function leaveAgent() {
    // Some browsers send `blur` only when the field is removed, which is after the edit has ended.
    if (!edition.agent.isAssisted || !isEditing.value) return
    if (agent.phone) void lookUp(sentAgentPhone())
    else cancelLookup()
  }

  const { isAdding, add } = usePhotoUploads()
  async function addPhoto() {
    place.close()
    const { signal } = currentEdit
    if (edition.pictures === 'list') {
      const photo = await add((file) => uploadPicture(file, signal))
      if (photo && !signal.aborted) photos.value = [...photos.value, photo]
      return
    }
    const src = await add((file) => file)
    if (src && !signal.aborted) avatar.value = src
  }

  async function deletePhoto(index: number) {
    place.close()
    const photo = photos.value[index]
    if (await confirmDeletion()) photos.value = photos.value.filter((other) => other !== photo)
  }

  async function uploadAvatar() {
    if (!avatar.value) return true
    const photo = await uploadPicture(avatar.value)
    if (!photo) return false
    photos.value = withAvatar(photos.value, photo)
    avatar.value = ''
    return true
  }

  async function send(verify: string) {
    if (isSaving.value) return false
    isSaving.value = true
    try {
      if (!(await uploadAvatar())) return false
      const change = { ...form, photos: idsOf(photos.value), verify, agent_phone: sentAgentPhone() }
      const saved = await sendProfile(change)
      if (!saved.ok) return false
      if (saved.msg) showToast({ title: saved.msg, durationMs: 2000 })
      endEdit()
      reload = setTimeout(load, RELOAD_AFTER_MS)
      return true
    } finally {
      isSaving.value = false
    }
  }

  /** Saves the profile. If phone number or agent were changed, an SMS code is needed first. */
  function save() {
    place.close()
    isHintDone = true
    const stored = account.value
    if (form.phone === stored?.phone && stored.parent && agent.phone === stored.parent.phone)
      return void send('')
    hasAskedCode.value = true
    verification.open({
      phone: form.phone,
      confirmText: '确认',
      needsCode: edition.needsCode,
      confirm: send,
    })
  }

  const place = usePlacePicker((picked) => Object.assign(form, picked))

  return {
    account,
    hasFailed,
    isEditing,
    isSaving,
    isAdding,
    form,
    agent,
    shownAgentPhone: computed(() => masked(agent.phone)),
    photos,
    picture: computed(() => avatar.value || photos.value[0]?.src),
    verification,
    hasAskedCode,
    place,
    load,
    edit,
    cancel,
    save,
    leaveAgent,
    addPhoto,
    deletePhoto,
    explainAgent: () => isEditing.value && toast(edition.agent.hint),
    removeAccount: () => removeAccount(verification, { phone: account.value?.phone ?? '' }),
  }
}
export type Profile = ReturnType<typeof useProfile>
