// The page's half of http_web.cpp: requests go through the browser's fetch. Numbers stand for requests until they are
// dropped.
mergeInto(LibraryManager.library, {
  $http_requests: { all: new Map(), last: 0 },

  http_web_start__deps: ['$http_requests'],
  http_web_start: function(url, method, headers, body, size, follow) {
    const request = { state: 0, status: 0, received: 0, pieces: [], control: new AbortController() };
    const options = {
      method: UTF8ToString(method), headers: {}, signal: request.control.signal, cache: 'no-store',
      credentials: 'omit', redirect: follow ? 'follow' : 'manual'
    };
    UTF8ToString(headers).split('\n').forEach(function(line) {
      const colon = line.indexOf(':');
      if (colon > 0) options.headers[line.slice(0, colon)] = line.slice(colon + 1).trim();
    });
    if (size) options.body = HEAPU8.slice(body, body + size);
    const read = function(reader) {
      return reader.read().then(function(piece) {
        if (piece.done) return;
        request.pieces.push(piece.value);
        request.received += piece.value.length;
        return read(reader);
      });
    };
    fetch(UTF8ToString(url), options).then(function(reply) {
      request.status = reply.status;
      return reply.body ? read(reply.body.getReader()) : undefined;
    }).then(function() { request.state = 1; }, function() { request.state = 2; });
    http_requests.all.set(++http_requests.last, request);
    return http_requests.last;
  },

  // 0: under way, 1: over, 2: failed.
  http_web_state__deps: ['$http_requests'],
  http_web_state: function(number) { return http_requests.all.get(number).state; },
  http_web_status__deps: ['$http_requests'],
  http_web_status: function(number) { return http_requests.all.get(number).status; },
  http_web_received__deps: ['$http_requests'],
  http_web_received: function(number) { return http_requests.all.get(number).received; },

  // Writes what has come, no more than that many bytes.
  http_web_take__deps: ['$http_requests'],
  http_web_take: function(number, into, most) {
    http_requests.all.get(number).pieces.forEach(function(piece) {
      const part = piece.subarray(0, most);
      HEAPU8.set(part, into);
      into += part.length;
      most -= part.length;
    });
  },

  http_web_drop__deps: ['$http_requests'],
  http_web_drop: function(number) {
    http_requests.all.get(number).control.abort();
    http_requests.all.delete(number);
  }
});
