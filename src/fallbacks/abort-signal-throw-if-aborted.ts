// Supplies throwIfAborted where it's missing; without a reason, an AbortError is thrown.
AbortSignal.prototype.throwIfAborted ??= function (this: AbortSignal) {
  if (this.aborted) throw this.reason ?? new DOMException('The operation was aborted.', 'AbortError')
}
