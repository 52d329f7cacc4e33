// What the game's page sends and gets: engine/render/picture_reader_work_web.js.
self.onmessage = function(event) {
  const asked = event.data, room = _unpacker_file(asked.file.length);
  HEAPU8.set(asked.file, room);
  const at = _unpacker_unpack(asked.halvings, asked.display_colors);
  const width = _unpacker_width(), height = _unpacker_height(), pixels = HEAPU8.slice(at, at + 4 * width * height);
  self.postMessage({ number: asked.number, width: width, height: height, pixels: pixels }, [pixels.buffer]);
};
