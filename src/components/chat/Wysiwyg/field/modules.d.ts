// Parts of the editing component and its texts: they register themselves.
declare module 'hugerte/models/*'
declare module 'hugerte/themes/*'
declare module 'hugerte/plugins/*'
declare module 'tinymce-i18n/*'
