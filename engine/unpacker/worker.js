// What the game's page sends and gets: engine/render/picture_reader_work_web.js.
self.onmessage = function(event) {
  const asked = event.data, room = _unpacker_file(asked.bytes);
  HEAPU8.set(asked.parcel.subarray(0, asked.bytes), room);
  const at = _unpacker_unpack(asked.halvings, asked.display_colors);
  const width = _unpacker_width(), height = _unpacker_height(), pixels = HEAPU8.slice(at, at + 4 * width * height);
  const done = { number: asked.number, width: width, height: height, pixels: pixels, parcel: asked.parcel };
  self.postMessage(done, [pixels.buffer, asked.parcel.buffer]);
};
