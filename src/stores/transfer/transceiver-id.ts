/** Names one device of one user. */
export const getTransceiverId = (deviceId: string, userId: string) => `${deviceId}-${userId}`
