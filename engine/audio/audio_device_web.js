// A browser's OpenAL has no filters and says so; the program only wants to be linked with them.
mergeInto(LibraryManager.library, {
  alGenFilters: function() {},
  alDeleteFilters: function() {},
  alFilteri: function() {},
  alFilterf: function() {}
});
