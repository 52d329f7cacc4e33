// The page's half of picture_reader_work_web.cpp: it hands pictures to the worker that Module.host.unpacker() starts
// (engine/unpacker), and keeps what comes back until it is dropped. The worker stays: to start one takes a frame's time.
mergeInto(LibraryManager.library, {
  $pictures_web: {
    all: {}, last: 0, worker: null, failed: false,
    parcels: [],  // that files travel in: they come back, for new memory takes longer than to fill it

    fail: function(event) {
      if (event) event.preventDefault();  // the page itself has not failed
      pictures_web.failed = true;
      if (pictures_web.worker) pictures_web.worker.terminate();
      pictures_web.worker = null;
      Object.values(pictures_web.all).forEach(function(picture) { if (!picture.state) picture.state = 2; });
    },
    take: function(event) {
      const picture = pictures_web.all[event.data.number];
      if (picture) Object.assign(picture, event.data, { state: 1, parcel: null });
      pictures_web.parcels.push(event.data.parcel);
    },
    pack: function(file, bytes) {
      const used = pictures_web.parcels.pop(), fits = used && used.length >= bytes;
      const parcel = fits ? used : new Uint8Array(Math.max(bytes, 1 << 19));
      parcel.set(HEAPU8.subarray(file, file + bytes));
      return parcel;
    },
    open: function() {
      if (pictures_web.worker || pictures_web.failed) return pictures_web.worker;
      try {
        pictures_web.worker = Module.host.unpacker();
        pictures_web.worker.onmessage = pictures_web.take;
        pictures_web.worker.onerror = pictures_web.fail;
      } catch (error) {
        pictures_web.fail();
      }
      return pictures_web.worker;
    }
  },

  // A number for the picture; none where there is no worker.
  picture_web_ask__deps: ['$pictures_web'],
  picture_web_ask: function(file, bytes, halvings, display_colors) {
    const worker = pictures_web.open();
    if (!worker) return 0;
    const number = ++pictures_web.last, parcel = pictures_web.pack(file, bytes);
    pictures_web.all[number] = { state: 0 };
    const order = { number: number, parcel: parcel, bytes: bytes, halvings: halvings, display_colors: display_colors };
    worker.postMessage(order, [parcel.buffer]);
    return number;
  },

  // 0: not yet, 1: unpacked, 2: the worker has failed.
  picture_web_state__deps: ['$pictures_web'],
  picture_web_state: function(number) { return pictures_web.all[number].state; },
  picture_web_side__deps: ['$pictures_web'],
  picture_web_side: function(number, down) {
    const picture = pictures_web.all[number];
    return down ? picture.height : picture.width;
  },
  picture_web_rows__deps: ['$pictures_web'],
  picture_web_rows: function(number, from, count, into) {
    const picture = pictures_web.all[number], row = 4 * picture.width;
    HEAPU8.set(picture.pixels.subarray(from * row, (from + count) * row), into);
  },
  picture_web_drop__deps: ['$pictures_web'],
  picture_web_drop: function(number) { delete pictures_web.all[number]; }
});
