/** The panels of the window; a panel's error queue is keyed by its id. */
export enum PanelId {
  Home = 'Home',
  Dialog = 'Dialog',
  Viewer = 'Viewer',
  Auth = 'Auth',
  MyProfile = 'MyProfile',
  ViewProfile = 'ViewProfile',
  AdminPanel = 'AdminPanel',
  BusinessAdmin = 'BusinessAdmin',
  CallerBoard = 'CallerBoard',
  ActiveCall = 'ActiveCall',
  Jobs = 'Jobs',
  WebApps = 'WebApps',
  Placeholder = 'Placeholder',
}
