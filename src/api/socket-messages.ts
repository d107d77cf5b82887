/** Session, presence, blocks, devices. `In` is sent by the server, `Out` by the app; only `BusyDevice` has no suffix. */
export enum CommonSocketMessage {
  /**
   * SocketApi listens for this one on the socket itself and sets `oDeviceBlocked`. It passes
   * through `handleAnyMessage` as well, so a subscriber in `handlersMap` would hear it too.
   */
  BusyDevice = 'c:bd',
  LogoutIn = 'c:li',
  LogoutOut = 'c:lo',
  RegisteredSessionIn = 'c:rsi',
  GetBlocksOut = 'c:gbo',
  UpdateBlockOut = 'c:ub',
  BlocksIn = 'c:gbi',
  UpdatedBlocksIn = 'c:ubi',
  SubscribeUserStatusOut = 'c:suso',
  UnsubscribeUserStatusOut = 'c:uuso',
  UserStatusIn = 'c:usi',
  SubscribeComStatusOut = 'c:scso',
  UnsubscribeComStatusOut = 'c:ucso',
  ComStatusIn = 'c:csi',
  SubscribeActiveDeviceStatusOut = 'c:sadso',
  UnsubscribeActiveDeviceStatusOut = 'c:uadso',
  ActiveDeviceStatusIn = 'c:adsi',
  GetTurnCredentialsOut = 'c:gtco',
  TurnCredentialsUpdatedIn = 'c:tcui',
  IntDeviceStatusIn = 'c:idsui',
  DevicesUpdatedIn = 'c:dui',
  AdministratorUpdatedIn = 'c:adui',
  RequestComOut = 'c:rco',
  RequestComIn = 'c:rci',
  AppUpdateIn = 'c:aui',
}

/** Negotiation of the data channels between two devices. */
export enum ConnectionSocketMessage {
  /**
   * The prefix keeps these apart from the call messages: `IceIn` is 'ctn:ii' here and 'cl:ii'
   * there. SocketApi files its subscribers under the value alone, so the member's name would not
   * tell them apart.
   */
  DescOut = 'ctn:do',
  DescIn = 'ctn:di',
  IceOut = 'ctn:io',
  IceIn = 'ctn:ii',
}

/**
 * Each value must stay unique, as two members with one value would share their subscribers. So
 * `DescriptionIn` is 'cl:dei', because 'cl:di' is already `DeclineIn`.
 */
export enum CallSocketMessage {
  RequestIn = 'cl:ri',
  RequestOut = 'cl:ro',
  NotReachedIn = 'cl:nri',
  DeclineIn = 'cl:di',
  DeclineOut = 'cl:do',
  DeclinedElsewhereIn = 'cl:dewi',
  AcceptIn = 'cl:ai',
  AcceptOut = 'cl:ao',
  AcceptedElsewhereIn = 'cl:aei',
  DescriptionIn = 'cl:dei',
  DescriptionOut = 'cl:deo',
  IceIn = 'cl:ii',
  IceOut = 'cl:io',
  InviteParticipantIn = 'cl:ipi',
  InviteParticipantOut = 'cl:ipo',
  RemoveParticipantIn = 'cl:rpi',
  RemoveParticipantOut = 'cl:rpo',
  RequestRemoveTrackIn = 'cl:rrti',
  RequestRemoveTrackOut = 'cl:rrto',
  RequestRemoveStreamIn = 'cl:rrsi',
  RequestRemoveStreamOut = 'cl:rrso',
  EndIn = 'cl:ei',
  EndOut = 'cl:eo',
  RequestMergeOut = 'cl:rmo',
  RequestMergeIn = 'cl:rmi',
  DeclineMergeOut = 'cl:dmo',
  DeclineMergeIn = 'cl:dmi',
  ConfirmMergeOut = 'cl:cmo',
  MergedIn = 'cl:mi',
  ParticipantMergedIn = 'cl:pmi',
  HoldIn = 'cl:hi',
  HoldOut = 'cl:ho',
  ResumeOut = 'cl:rso',
  ResumeIn = 'cl:rsi',
  SwitchOwnerOut = 'cl:soo',
  SwitchOwnerIn = 'cl:soi',
}

export enum RemoteParticipantStatus {
  Requesting = 'Requesting',
  Speaking = 'Speaking',
  Reconnecting = 'Reconnecting',
  Holding = 'Holding',
}

/**
 * One of the `users` of a `ServerCall`, with the status the server gives for them.
 */
export type CallParticipantEntry = { quorlId: string; status: RemoteParticipantStatus }

/** A call as the server knows it for one user, who stands among `users` too. */
export type ServerCall = { callId: string; owner: string; users: CallParticipantEntry[]; requestId: string }

/**
 * The three bounds are strings, the three versions numbers. Strings compared with `<` go character
 * by character, so '10' would come before '9'.
 */
export type AppUpdatePayload = {
  min: string
  minSilent: string
  max: string
  gsVersion: number
  tpVersion: number
  vtVersion: number
}

/**
 * WebRTC takes these two in an `RTCIceServer` as `username` and `credential`, so `password`
 * changes its name on the way. `expireAt` has no counterpart there.
 */
export type TurnCredentials = { username: string; password: string; expireAt: number }
