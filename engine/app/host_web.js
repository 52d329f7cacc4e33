// The page's half of host_web.cpp. The page has a canvas, a text field named "typing", and gives in Module.host:
//   player      'ours'; 'busy': another page has his folder; 'refused': the browser keeps nothing
//   taken()     another page has taken it meanwhile
//   rest        {share, interrupted}: of the resources that come while the game runs already
//   unpacker()  starts the worker that unpacks pictures
//   make_room() gives up what else the browser keeps for the page
//   shown()     the first picture is there;   over()  the game has ended;   upright()  a phone is held upright
mergeInto(LibraryManager.library, {
  $host_web: {
    field: null, changed: false, composing: false, keeping: false, again: false, failed: false, insets: null,
    seen: true, ways_back: 0, lift: 0, taken: null, touched: null, selection: [0, 0],

    text: function(text) {
      const size = lengthBytesUTF8(text) + 1, at = _malloc(size);
      stringToUTF8(text, at, size);
      return at;
    },

    // Characters, where the browser counts in pairs of bytes.
    count: function(text, units) { return Array.from(text.slice(0, units)).length; },
    units: function(text, characters) { return Array.from(text).slice(0, characters).join('').length; },

    // One run at a time; what is saved meanwhile is kept by the next.
    keep: function() {
      if (Module.host.player !== 'ours') return;
      if (Module.host.taken()) {
        Module.host.player = 'busy';
        return _host_web_kept(0);
      }
      if (host_web.keeping) {
        host_web.again = true;
        return;
      }
      host_web.keeping = true;
      FS.syncfs(false, function(error) {
        const again = host_web.again, once_more = error && !host_web.failed;
        if (error && !once_more) err('the player could not be kept: ' + error);
        if (!error || (!once_more && !document.hidden)) _host_web_kept(!error);
        host_web.keeping = host_web.again = false;
        host_web.failed = !!error;
        if (error) FS.filesystems.IDBFS.dbs = {};  // a browser may close the database of a page that nobody sees
        if (once_more && error.name === 'QuotaExceededError') Module.host.make_room().then(host_web.keep);
        else if (again || once_more) host_web.keep();
      });
    },

    // A page that nobody sees gets no frames, and is silent. Browsers keep a page silent until it is touched, too.
    watch: function() {
      const seen = !document.hidden && !Module.host.upright();
      Object.values(AL.contexts).forEach(function(context) {
        if (seen) context.audioCtx.resume();
        else context.audioCtx.suspend();
      });
      if (seen === host_web.seen) return;
      host_web.seen = seen;
      _host_web_watched(seen);
    },

    // The browser's way back is the game's, as a phone's key is. It goes through entries that a press lays, since
    // browsers pass over others; who only goes back, again and again, leaves the page at last.
    offer_ways_back: function() {
      while (host_web.ways_back < 6) history.pushState({ ways_back: ++host_web.ways_back }, '');
    },
    go_back: function(event) {
      const left = event.state && event.state.ways_back || 0, back = left < host_web.ways_back;
      host_web.ways_back = left;
      if (back) _host_web_back();
    },

    // Puts what is typed into the field. A phone opens its keyboard only where that happens within a touch.
    take_keys: function() {
      const field = host_web.field;
      if (document.activeElement !== field) field.focus({ preventScroll: true });
      field.setSelectionRange(host_web.selection[0], host_web.selection[1]);
    },

    listen: function() {
      const field = host_web.field = document.getElementById('typing');
      const changed = function() { host_web.changed = true; };
      field.addEventListener('input', changed);
      field.addEventListener('compositionstart', function() { host_web.composing = true; });
      field.addEventListener('compositionend', function() {
        host_web.composing = false;
        changed();
      });
      document.addEventListener('selectionchange', function() {
        if (document.activeElement === field) changed();
      });
      // What ends the typing is the game's; all else the field does by itself.
      ['keydown', 'keypress', 'keyup'].forEach(function(kind) {
        field.addEventListener(kind, function(event) {
          const ends = ['Enter', 'Tab', 'Escape'].includes(event.key) && !event.isComposing && event.keyCode !== 229;
          if (!ends) event.stopPropagation();
        });
      });
      // The browser's own: to load anew, full screen, tools.
      window.addEventListener('keydown', function(event) {
        if (/^F\d+$/.test(event.key) || event.ctrlKey || event.metaKey) event.stopImmediatePropagation();
      }, true);

      // The browser gives the mouse only within a press, and not right after Esc. What it refused the next press gets.
      const canvas = Module.canvas, ask = canvas.requestPointerLock;
      if (ask) canvas.requestPointerLock = function() {
        const asked = ask.call(canvas);
        if (asked) asked.catch(function() {});
      };
      canvas.addEventListener('mousedown', function() {
        if (ask && !document.pointerLockElement && _host_web_wants_mouse()) canvas.requestPointerLock();
      });

      // What the player held when he went to another page he let go of there.
      const held = new Set();
      canvas.addEventListener('mousedown', function(event) { held.add(event.button); });
      window.addEventListener('mouseup', function(event) { held.delete(event.button); }, true);
      window.addEventListener('focus', function() {
        held.forEach(function(button) {
          canvas.dispatchEvent(new MouseEvent('mouseup', { button: button, bubbles: true }));
        });
      });

      canvas.addEventListener('touchstart', function(event) { host_web.touched = event.changedTouches[0]; });
      canvas.addEventListener('touchend', function(event) {
        const touch = event.changedTouches[0], began = host_web.touched || touch;
        const moved = Math.hypot(touch.clientX - began.clientX, touch.clientY - began.clientY);
        const on_text = moved < 12 && _host_web_text_at(touch.clientX, touch.clientY + host_web.lift);
        host_web.touched = null;
        if (!on_text) return;
        if (!_host_web_keyboard_height()) field.blur();  // it may have the focus though its keyboard was sent away
        if (document.activeElement !== field) host_web.take_keys();
      });
      const taken = host_web.taken = new Set();
      canvas.addEventListener('touchcancel', function(event) {
        host_web.touched = null;
        Array.from(event.changedTouches, function(touch) { taken.add(touch.identifier | 0); });
      });
      ['touchend', 'mouseup', 'keydown'].forEach(function(kind) {
        window.addEventListener(kind, host_web.watch, true);
        window.addEventListener(kind, host_web.offer_ways_back, true);
      });
      host_web.ways_back = history.state && history.state.ways_back || 0;  // the page was loaded anew
      window.addEventListener('popstate', host_web.go_back);
      document.addEventListener('visibilitychange', function() {
        host_web.watch();
        if (document.hidden || host_web.failed) host_web.keep();
      });
      window.addEventListener('resize', host_web.watch);
      window.addEventListener('pagehide', host_web.keep);
    }
  },
  $host_web__deps: ['$FS', '$AL', 'malloc', 'host_web_keyboard_height'],

  host_web_begin__deps: ['$host_web'],
  host_web_begin: function() { host_web.listen(); },

  host_web_system__deps: ['$host_web'],
  host_web_system: function() {
    const known = navigator.userAgentData, agent = navigator.userAgent + (known ? known.platform : '');
    // Tablets say that they are computers: Apple's a Mac, others one with Linux, though without a mouse.
    const touched = navigator.maxTouchPoints > 1, fingers = touched && matchMedia('(pointer: coarse)').matches;
    const system = /Android/.test(agent) || /X11; Linux/.test(agent) && fingers ? 'android'
        : /iPhone|iPad|iPod/.test(agent) || /Macintosh/.test(agent) && touched ? 'ios'
        : /Windows/.test(agent) ? 'windows' : /Macintosh/.test(agent) ? 'macos' : 'linux';
    return host_web.text(system);
  },
  host_web_language__deps: ['$host_web'],
  host_web_language: function() { return host_web.text(navigator.language.replace('-', '_')); },

  host_web_player: function() { return ['ours', 'busy', 'refused'].indexOf(Module.host.player); },
  host_web_keep_player__deps: ['$host_web'],
  host_web_keep_player: function() { host_web.keep(); },
  host_web_rests: function() { return Module.host.upright() ? 1 : 0; },
  host_web_shown: function() { Module.host.shown(); },
  host_web_over: function() { Module.host.over(); },
  host_web_arrived: function() { return Module.host.rest.share; },
  host_web_interrupted: function() { return Module.host.rest.interrupted ? 1 : 0; },

  host_web_copy: function(text) {
    if (navigator.clipboard) navigator.clipboard.writeText(UTF8ToString(text)).catch(function() {});
  },
  host_web_vibrate: function(milliseconds) {
    return navigator.vibrate && navigator.vibrate(milliseconds) ? 1 : 0;
  },
  host_web_took_finger__deps: ['$host_web'],
  host_web_took_finger: function(finger) { return host_web.taken.delete(finger) ? 1 : 0; },
  host_web_has_focus: function() { return document.hasFocus() && !document.hidden ? 1 : 0; },

  host_web_keyboard_height: function() {
    const seen = window.visualViewport;
    if (!seen || !document.activeElement || document.activeElement.id !== 'typing') return 0;
    return Math.max(0, window.innerHeight - seen.height * seen.scale);
  },

  // What is typed stays above the keyboard: the picture makes way, so far as the game does not. bottom: of the field.
  host_web_keep_above_keyboard__deps: ['$host_web', 'host_web_keyboard_height'],
  host_web_keep_above_keyboard: function(bottom) {
    const keyboard = _host_web_keyboard_height();
    const lift = keyboard ? Math.max(0, Math.ceil(bottom - (window.innerHeight - keyboard))) : 0;
    if (lift === host_web.lift) return;
    host_web.lift = lift;
    Module.canvas.style.transform = lift ? 'translateY(' + -lift + 'px)' : '';
  },

  // How far notches and round corners reach in: left, top, right, bottom.
  host_web_insets__deps: ['$host_web'],
  host_web_insets: function(sides) {
    if (!host_web.insets) host_web.insets = getComputedStyle(document.getElementById('insets'));
    ['paddingLeft', 'paddingTop', 'paddingRight', 'paddingBottom'].forEach(function(side, i) {
      HEAPF32[(sides >> 2) + i] = parseFloat(host_web.insets[side]) || 0;
    });
  },

  // Nothing when it is as the game knows it.
  host_web_typed__deps: ['$host_web'],
  host_web_typed: function(from, to) {
    if (!host_web.changed) return 0;
    host_web.changed = false;
    const field = host_web.field;
    HEAP32[from >> 2] = host_web.count(field.value, field.selectionStart);
    HEAP32[to >> 2] = host_web.count(field.value, field.selectionEnd);
    return host_web.text(field.value);
  },
  // False while a syllable is being composed or more was typed: the game asks again. Of a text that is touched the game
  // tells before the finger is lifted, which then opens the keyboard.
  host_web_field__deps: ['$host_web'],
  host_web_field: function(text, from, to, x, y, width, height) {
    const field = host_web.field;
    if (host_web.composing || host_web.changed) return 0;
    const value = UTF8ToString(text);
    if (field.value !== value) field.value = value;
    host_web.selection = [host_web.units(value, from), host_web.units(value, to)];
    if (document.activeElement === field || !host_web.touched) host_web.take_keys();
    // Where the input method shows its choices. A phone would scroll the page there.
    const phone = matchMedia('(pointer: coarse)').matches;
    const place = { left: x, top: phone ? 0 : y, width: width, height: height };
    Object.keys(place).forEach(function(side) { field.style[side] = place[side] + 'px'; });
    return 1;
  },
  host_web_no_field__deps: ['$host_web'],
  host_web_no_field: function() {
    if (document.activeElement === host_web.field) host_web.field.blur();
  }
});
