/**
 * Types three pdfmake build modules: files and font containers are registered on the default
 * export, and createPdf then turns a description into a Blob.
 */
declare module 'pdfmake/build/pdfmake.min' {
  type Description = { pageSize: string; pageMargins: number; content: unknown }
  const pdfMake: {
    addVirtualFileSystem(files: object): void
    addFontContainer(font: object): void
    createPdf(description: Description): { getBlob(): Promise<Blob> }
  }
  export default pdfMake
}
declare module 'pdfmake/build/vfs_fonts' {
  const files: Record<string, string>
  export default files
}
declare module 'pdfmake/build/standard-fonts/Courier' {
  const font: object
  export default font
}
