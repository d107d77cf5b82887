/** While one is active, its kind of contacts is left out. */
export enum PostFilter {
  Accounts = 'Accounts',
  Guests = 'Guests',
  UnreadMessages = 'UnreadMessages',
  All = 'All',
  CommunicationBlocked = 'CommunicationBlocked',
  CommunicationRequest = 'CommunicationRequest',
}

export enum PostFilterGroup {
  AccountType = 'AccountType',
  Statuses = 'Statuses',
}
