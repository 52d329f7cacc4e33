// Emscripten 3.1.6 keeps a file that another is renamed over in its table of names: it would be there again once the
// new one is removed, and give back no memory.
{
  const library = LibraryManager.library, begin = library.$FS__postset;
  library.$FS__postset = function() {
    return begin() + `
FS.rename = (rename => (from, to) => {
  const held = () => FS.analyzePath(to, true).object, over = held();
  rename(from, to);
  if (over && over !== held()) FS.destroyNode(over);
})(FS.rename);
`;
  };
}
